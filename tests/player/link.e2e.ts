/*
 * Drives a film through the requests of player.link() and checks their answers, or the picture
 * itself. A test opens a film with markup of its own, finds an element by point or selector, and
 * passes its handle on to gestures, grades or text editing. A begin has to come before the moves
 * or formats that belong to it, and the end answers with the changes or the HTML.
 */
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { film, usePlayerPages } from './film.testkit.ts';

const openPlayer = usePlayerPages();

/** Half its size, so that a pixel of the hand is two of the element. */
const scene = `
  <section style="position:absolute;left:100px;top:150px;width:400px;height:200px;transform:scale(0.5);transform-origin:0 0">
    <h1 id="title" style="position:absolute;margin:0;left:20px;top:10px;color:rgb(200, 0, 0)">Hello</h1>
    <b id="centred" style="position:absolute;left:50%;top:50%;translate:-50% calc(-50% - 4px)">Hello</b>
  </section>
  <div id="mover" style="position:absolute;left:300px;top:250px;width:50px;height:50px;background:blue"></div>`;
/**
 * The vars are pasted in as source. Position 0 starts the linear tween with the film, so second 1
 * is halfway.
 */
const animation = (vars: string) => `timeline.to('#mover', { ${vars}, duration: 2, ease: 'none' }, 0);`;

test('an element follows the hand, tells what to write, and goes back when the gesture is dropped', async () => {
  const tab = await openPlayer(await film(scene));
  const seen = await tab.evaluate(async () => {
    const link = player.link()!;
    // The title starts at 100 + 20 / 2 = 110 across and 150 + 10 / 2 = 155 down, so this point
    // lies 5px inside its corner.
    const [[title]] = (await link.request('at', [[115, 160]])) as [string[]];
    const box = async () => (await link.request('probe', [title!]))!.elements[0]!.rect;
    const drag = async (to: { x: number; y: number }, keep: boolean, handle = title!) => {
      // The token ties the move and the end to the gesture just begun; keep decides whether its
      // result stays.
      const { token } = (await link.request('gesture-begin', [handle], 'path-offset'))!;
      await link.request('gesture-move', token, to);
      return (await link.request('gesture-end', token, keep))![0]!.changes;
    };
    const start = await box();
    const written = await drag({ x: 30, y: -20 }, true);
    const moved = await box();
    const dropped = await drag({ x: 100, y: 100 }, false);
    const [centred] = (await link.request('query', '#centred'))!.matches;
    const kept = (await drag({ x: 5, y: 5 }, true, centred!.handle))[0]!.value;
    return { written, dropped, kept, way: [moved.x - start.x, moved.y - start.y], back: (await box()).x === moved.x };
  });
  // The section is drawn at half size, so 30px of the hand are written as 60px. The centred
  // element keeps its percentages: 5px become 10px, added to 0px across and to -4px down, which
  // makes 6px.
  expect(seen).toEqual({
    written: [{ type: 'inline-style', property: 'translate', value: '60px -40px' }],
    dropped: [],
    kept: 'calc(-50% + 10px) calc(-50% + 6px)',
    way: [30, -20],
    back: true,
  });
});

test('in a parent that is turned, scaled or mirrored a thing is seen, sized and turned as the hand wants it', async () => {
  const parents = ['rotate(20deg) scale(0.5)', 'scaleX(-1)', 'scaleY(-1) rotate(30deg)'];
  const inside = '<p style="position:absolute;margin:0;left:40px;top:30px;width:60px;height:40px">In</p>';
  const rooms = parents.map(
    (transform) =>
      `<div style="position:absolute;left:150px;top:100px;width:200px;height:100px;transform:${transform}">${inside}</div>`,
  );
  const tab = await openPlayer(await film(rooms.join('')));
  const seen = await tab.evaluate(async () => {
    const link = player.link()!;
    // Where the probe gives no size, that of the layout counts. The || 0 turns -0 into 0, since
    // toEqual tells the two apart.
    const round = ({ angle = 0, size, layout }: Awaited<ReturnType<typeof placeOf>>) =>
      [angle, (size ?? layout).width, (size ?? layout).height].map((value) => Math.round(value) || 0);
    const placeOf = async (handle: string) => (await link.request('probe', [handle]))!.elements[0]!;
    const all = [];
    for (const { handle } of (await link.request('query', 'p'))!.matches) {
      const was = await placeOf(handle);
      const { token } = (await link.request('gesture-begin', [handle], 'rotation'))!;
      // These are values as seen on the screen, not inside the parent. The gesture is still open
      // when the element is probed again.
      await link.request('gesture-move', token, { angle: 45, width: 50, height: 30 });
      all.push([round(was), round(await placeOf(handle))]);
    }
    return all;
  });
  const wanted = [45, 50, 30];
  // The first entry is how the parent draws the paragraph: half of 60 by 40 at 20 degrees, then
  // the full size mirrored, then a turn of 30 degrees that the mirroring makes -30.
  expect(seen).toEqual([
    [[20, 30, 20], wanted],
    [[0, 60, 40], wanted],
    [[-30, 60, 40], wanted],
  ]);
});

test('a side that is drawn leaves the other one alone, beside others in a row and with a border of its own', async () => {
  const inside = '<p style="flex:1;width:50px;padding:10px;border:2px solid;margin:0">In</p>';
  const tab = await openPlayer(
    await film(`
      <div style="position:absolute;left:0;top:0;width:300px;height:60px;display:flex">${inside}</div>
      <div style="position:absolute;left:0;top:100px;width:300px">${inside}</div>`),
  );
  const sizes = await tab.evaluate(async () => {
    const link = player.link()!;
    const all = [];
    for (const { handle } of (await link.request('query', 'p'))!.matches) {
      const { token } = (await link.request('gesture-begin', [handle], 'box-size'))!;
      await link.request('gesture-move', token, { height: 90 });
      await link.request('gesture-end', token, true);
      const { height, width } = (await link.request('probe', [handle]))!.elements[0]!.rect;
      all.push([width, height]);
    }
    return all;
  });
  // In the row, flex:1 fills the 300px. In the block the untouched width is 50 + 2 * 10 + 2 * 2 =
  // 74. The 90 is the outer height, padding and border included.
  expect(sizes).toEqual([
    [300, 90],
    [74, 90],
  ]);
});

test('a changed animation script takes over at the same moment, and leaves nothing of the old one', async () => {
  const tab = await openPlayer(await film(scene, animation('x: 100')));
  const changed = await film(scene, animation('y: -60'));
  // The last script of the film builds the timeline; the runtime and GSAP come in scripts before
  // it, hence the search from the end.
  const script = changed.slice(changed.lastIndexOf('<script>') + '<script>'.length, changed.lastIndexOf('</script>'));
  const place = await tab.evaluate(async (text) => {
    const link = player.link()!;
    player.seek(1);
    const change = { script: text, time: 1, sets: {}, authored: {}, inside: {} };
    const answer = await link.request('soft-reload', change);
    await link.request('presented');
    const mover = (await link.request('query', '#mover'))!.matches[0]!.handle;
    const { x, y } = (await link.request('probe', [mover]))!.elements[0]!.rect;
    return { ...answer, x, y };
  }, script);
  // Halfway through the new tween y is 250 - 30 = 220, and x is back at 300, where the old one had
  // brought it to 350.
  expect(place).toEqual({ status: 'applied', x: 300, y: 220 });
});

test('a grade is tried out on a picture and taken back, and nothing else of it changes', async () => {
  const tab = await openPlayer(await film());
  const colour = async () => {
    const { data } = await sharp(await tab.screenshot({ clip: { x: 300, y: 300, width: 1, height: 1 } }))
      .raw()
      .toBuffer({ resolveWithObject: true });
    // Zero for any grey, such as the #777 behind the footage, so a large spread means that
    // coloured footage is seen. The slice leaves out an alpha channel if there is one.
    return Math.max(...data.subarray(0, 3)) - Math.min(...data.subarray(0, 3));
  };
  const tryOut = (grade: object | null) =>
    tab.evaluate(async (wanted) => {
      const link = player.link()!;
      const footage = (await link.request('query', '#footage'))!.matches[0]!.handle;
      await link.request('grade', footage, wanted as Record<string, unknown> | null);
      await link.request('presented');
      const [described] = (await link.request('describe', [footage]))!;
      return described!.attributes.map(([name]) => name);
    }, grade);
  await tab.evaluate(() => player.seek(2));
  await expect.poll(colour).toBeGreaterThan(20);
  const attributes = await tryOut({ adjust: { saturation: -1 } });
  await expect.poll(colour).toBeLessThan(4);
  // Names are compared, not values: the element must carry the same attributes with the grade as
  // without it.
  expect(await tryOut(null)).toEqual(attributes);
  await expect.poll(colour).toBeGreaterThan(20);
});

test('a part with a name that is cut by the edge of chosen words keeps it once, and its look on both sides', async () => {
  const words = '<style>#boat { color: red }</style><p id="words">The <span id="boat">first boat</span> of today</p>';
  const tab = await openPlayer(await film(words));
  const cut = await tab.evaluate(async () => {
    const link = player.link()!;
    const [{ handle } = { handle: '' }] = (await link.request('query', '#words'))!.matches;
    await link.request('text-begin', handle);
    return handle;
  });
  expect(cut).not.toBe('');
  // The film is served as /film, so the last frame is taken here. The selection has to be made in
  // its document.
  const frame = tab.frames().find((one) => one.url().includes('index.html')) ?? tab.frames().at(-1)!;
  await frame.evaluate(() => {
    const [named, after] = [document.querySelector('#boat')!.firstChild!, document.querySelector('#words')!.lastChild!];
    // Offset 6 cuts "first boat" before "boat", and offset 3 ends after " of", so "boat of" is
    // chosen.
    getSelection()!.setBaseAndExtent(named, 6, after, 3);
  });
  const written = await tab.evaluate(async () => {
    const link = player.link()!;
    await link.request('text-format', { 'font-weight': '700' });
    return (await link.request('text-end', true))!.html;
  });
  // The id stays on the first half alone, so the rule for #boat no longer reaches the second, and
  // its red has to be written inline. The data-vna-id attributes are not in the test's markup and
  // are taken out first.
  expect(written.replaceAll(/ data-vna-id="[^"]*"/g, '')).toBe(
    'The <span id="boat">first </span><span style="font-weight: 700;"><span style="color: rgb(255, 0, 0);">boat</span> of</span> today',
  );
});

test('words that are given a look all get it, whatever some of them looked like before', async () => {
  const words = '<style>em { color: red }</style><p id="words">All <b>strong</b>, <em>red</em> words</p>';
  const tab = await openPlayer(await film(words));
  const written = await tab.evaluate(async () => {
    const link = player.link()!;
    const [{ handle } = { handle: '' }] = (await link.request('query', '#words'))!.matches;
    await link.request('text-begin', handle);
    await link.request('text-format', { 'font-weight': '400' });
    await link.request('text-format', { color: 'blue' });
    return (await link.request('text-end', true))!.html;
  });
  // The bold of b and the red of em would win over what they inherit from the new span, so each
  // gets the one property that it sets itself; the other is inherited.
  expect(written.replaceAll(/ data-vna-id="[^"]*"/g, '')).toBe(
    '<span style="font-weight: 400; color: blue;">All <b style="font-weight: 400;">strong</b>, <em style="color: blue;">red</em> words</span>',
  );
});

test('words that are typed out of the picture leave it where it is, and a space at the end of a line is not kept', async () => {
  // Three lines at 90px, from 200px down, do not fit into the 360px of the film. Even with
  // overflow hidden a browser can scroll the section to keep the caret in view.
  const words = `<section id="scene" style="position:absolute;inset:0;overflow:hidden">
    <p id="words" style="position:absolute;top:200px;font-size:90px">Boat</p></section>`;
  const tab = await openPlayer(await film(words));
  await tab.evaluate(async () => {
    const link = player.link()!;
    link.lendFocus(true);
    const [{ handle } = { handle: '' }] = (await link.request('query', '#words'))!.matches;
    await link.request('text-begin', handle);
    // Typed before the film was ready.
    await link.request('text-ahead', 'First\nthen ');
  });
  const frame = tab.frames().at(-1)!;
  await tab.keyboard.type('Over ');
  await tab.keyboard.press('Shift+Enter');
  await tab.keyboard.type('and out ');
  const scrolled = () => frame.locator('#scene').evaluate(({ scrollTop }) => scrollTop);
  await expect.poll(scrolled).toBe(0);
  const written = await tab.evaluate(async () => (await player.link()!.request('text-end', true))!.html);
  // The newline and Shift+Enter both become br. The spaces after "Over" and "out" end a line and
  // go, while the one between "then" and "Over" stays.
  expect(written).toBe('First<br>then Over<br>and out');
  expect(await scrolled()).toBe(0);
});

/** The film may have told its clips before anybody heard, so it is given a reason to tell them again. */
async function followClips(tab: Page, id: string) {
  // The call to player.on answers with the function that ends the subscription, and Playwright
  // calls a function that a string evaluates to. Ending on undefined keeps the subscription alive.
  await tab.evaluate(`player.on('timeline', ({ clips }) => (globalThis.clips = clips)), undefined`);
  const element = tab.frames().at(-1)!.locator(`#${id}`).last();
  await element.evaluate((one) => one.setAttribute('data-track-index', '9'));
  // The text is pasted in as the rest of an expression. The ?. keeps it from throwing before the
  // first report, so polling can go on.
  return { element, told: (of: string) => tab.evaluate(`globalThis.clips?.${of}`) };
}

test('a sound tells how long it is before the film comes to it, and forgets that with its file', async () => {
  const sound = '<audio id="late" src="/numbered.mp4" data-start="5" data-duration="1"></audio>';
  const { element, told } = await followClips(await openPlayer(await film(sound)), 'late');
  const seconds = () => told('find(({ domId }) => domId === "late").sourceDuration ?? "unknown"');
  await expect.poll(seconds).toBeGreaterThan(5);
  // At readyState 0 the element has no metadata of its own, so the length was found in another
  // way.
  expect(await element.evaluate((one) => Reflect.get(one, 'readyState') as number)).toBe(0);
  await element.evaluate((one) => one.setAttribute('src', '/gone.mp3'));
  await expect.poll(seconds).toBe('unknown');
});

test('things that share an id are clips of their own', async () => {
  const titles = [0, 2].map((start) => `<p id="twice" data-start="${start}" data-duration="2">Hello</p>`).join('');
  const { told } = await followClips(await openPlayer(await film(titles)), 'twice');
  const keys = 'filter(({ domId }) => domId === "twice").map(({ key }) => key)';
  await expect.poll(() => told(keys).then((found) => new Set(found as string[]).size)).toBe(2);
});

test('a transition that the film’s own script builds is told of the clip that it leads to', async () => {
  const titles = '<p id="one" data-start="0" data-duration="2">1</p><p id="two" data-start="2" data-duration="2">2</p>';
  // The label names both clips and stands at second 2, where one ends and two begins. Its last
  // part is what the clip two has to report.
  const labelled = await film(titles, `timeline.addLabel('vna:transition:one:two:own', 2);`);
  const { told } = await followClips(await openPlayer(labelled), 'two');
  await expect.poll(() => told('find(({ domId }) => domId === "two").transitionLabel')).toBe('own');
});
