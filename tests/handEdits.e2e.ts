/*
 * Makes edits on the stage, on the timeline, in the inspector and through the app's own functions,
 * and compares three things: the project's files, the labels of the history and what the film's
 * document shows. One app, one page and one project last for the whole file. Most tests therefore
 * note the text and the labels first and undo their edit at the end. The playhead is shared as
 * well: tests that move it put it back, since later ones count on where it stands.
 */
import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Route } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { handKinds, has, title, type Kind } from './handEdits.kinds.ts';
import { giveEditIds, openFilmByHand, type Hands } from './handEdits.testkit.ts';

let app: AppInTab;
let hands: Hands;
let project: string;
/**
 * Looks every 20 ms, so that a state is seen soon after it comes about.
 */
const OFTEN = { interval: 20 };

/**
 * Handed to the app's opener, which passes the folder of the projects. It sets `project`, which
 * the tests use to reach the files, and adds the media that they insert.
 */
async function prepare(projects: string) {
  project = join(projects, 'Ferry');
  await copyFile('dev/films/talk/assets/room.webp', join(project, 'assets/room.webp'));
  await copyFile('dev/films/frames/assets/numbered.mp4', join(project, 'assets/numbered.mp4'));
  // A page that appears while the film is open may load it anew, at any moment.
  await writeFile(join(project, 'notes.html'), '<h1 id="first-boat">Private</h1>');
  await giveEditIds(project);
}

beforeAll(async () => {
  app = await openAppInTab({ Ferry: 'launch' }, { prepare });
  hands = await openFilmByHand(app.page(), project, /First boat to Holm/);
  // The first titles stand still here.
  await hands.seek(3);
});
afterAll(() => app.close());

/**
 * The kinds are needed while the tests are being declared, before `beforeAll` has set `hands`. The
 * function puts off reading it until an edit is made.
 */
const kinds = handKinds(() => hands);

/**
 * Evaluates an expression inside the film. While the film is being loaded anew this can fail; the
 * answer is then undefined, which is neither true nor false, so a poll for either goes on.
 */
const shows = (expression: string) =>
  hands.picture
    .locator('html')
    .evaluate(expression)
    .catch(() => undefined);

async function act({ on, act: own }: Pick<Kind, 'on' | 'act'>) {
  // Drops what the test before has left chosen, so that the edit meets its own target or none.
  await hands.run('studio().selectOnStage(null, null)');
  if (on) await hands.choose(on);
  await own();
}

/** All share one writer. These are its ways of showing an edit: in place, by loading anew, by the hand, by typing. */
const CONTESTED = /^(?:Move|Split|Retype) /;

describe.each(kinds)('$label', (kind) => {
  test('is shown, written, one step, and undone to the letter', async () => {
    const [before, steps] = [await hands.read(), await hands.labels()];
    // This handle stays with the frame that was there before the edit. If the film is shown by a
    // new frame, the old one is no longer connected, which is how an edit in place is told apart
    // below.
    const frame = await hands.page.locator('[data-film-box] iframe').elementHandle();
    await act(kind);
    await expect.poll(() => hands.read(), OFTEN).not.toBe(before);
    await hands.rest();
    // The poll ends at the first change, so the text is judged only after the app has come to
    // rest. Comparing a boolean keeps the whole file out of a failure message.
    expect(kind.written.test(await hands.read()), String(kind.written)).toBe(true);
    await expect.poll(() => shows(kind.shows), OFTEN).toBe(true);
    // Exact equality also catches an edit that falls apart into two steps.
    expect(await hands.labels()).toEqual([...steps, kind.label]);
    if (kind.inPlace) expect(await frame!.evaluate(({ isConnected }) => isConnected), 'in place').toBe(true);

    await hands.run('film.history.step("undo")');
    await hands.rest();
    expect(await hands.read()).toBe(before);
    await expect.poll(() => shows(kind.shows), OFTEN).toBe(false);
  });

  // Other kinds end here, before the second test is declared.
  if (!CONTESTED.test(kind.label)) return;
  test('stands beside what another program writes meanwhile', async () => {
    const theirs = `${await hands.read()}\n<!-- ${kind.label} -->`;
    // Puts the other program's text on disk just as the app's first write is on its way, so that
    // the edit was made on a text that is no longer there. Later writes pass untouched.
    await hands.page.route(
      '**/write',
      (route) => writeFile(join(project, 'index.html'), theirs).then(() => route.continue()),
      { times: 1 },
    );
    await act(kind);
    await expect.poll(() => hands.read(), OFTEN).toMatch(kind.written);
    await hands.rest();
    expect(await hands.read()).toContain(`<!-- ${kind.label} -->`);
    await expect.poll(() => shows(kind.shows), OFTEN).toBe(true);
    await hands.run('film.history.step("undo")');
    await hands.rest();
    // Undo takes back the app's edit alone: the result is the other program's text, not the one
    // from before it.
    expect(await hands.read()).toBe(theirs);
  });
});

test('edits in quick succession are a step each, and what another program writes after them is shown', async () => {
  const steps = (await hands.labels()).length;
  // Saves twenty fades from 0.1 to 2 seconds, each awaited before the next, so exactly twenty
  // labels have to be added.
  const fades = `for (let at = 1; at <= 20; at += 1) await edits.quickEdit.saveFade(clip('music'), 'in', at / 10)`;
  await hands.run(`(async () => { ${fades} })()`);
  expect(await hands.labels()).toHaveLength(steps + 20);
  await writeFile(join(project, 'index.html'), (await hands.read()).replace('>First boat</h1>', '>Theirs</h1>'));
  await expect.poll(() => shows(`${title}.textContent`), OFTEN).toBe('Theirs');
});

test('an edit that is made while the film is loaded anew is in the new picture', async () => {
  let release = () => {};
  const edited = new Promise<void>((settle) => (release = settle));
  // Two promises fix the order. `built` settles when the server has answered with the page as it
  // was before the edit, and `edited` holds that answer back until the edit is saved. The film
  // then receives an outdated page and still has to show the new fade.
  const built = new Promise<void>((settle) => {
    const holdBack = async (route: Route) => {
      const response = await route.fetch();
      settle();
      await edited;
      await route.fulfill({ response }).catch(() => undefined); // a newer load may have taken its place
    };
    void hands.page
      .route(/\/preview\/[^.]*(?:index\.html)?(?:\?.*)?$/, holdBack, { times: 1 })
      .then(() => hands.run('film.picture.reload()'));
  });
  await built;
  await hands.run(`edits.quickEdit.saveFade(clip('music'), 'out', 1.25)`);
  release();
  await hands.rest();
  await expect.poll(() => shows(has('[data-fade-out="1.25"]')), OFTEN).toBe(true);
});

test('a layer that is let go before the film has said what was pressed is moved all the same', async () => {
  const steps = await hands.labels();
  await hands.choose('first-boat');
  // The film hears nothing until it is told to catch up.
  await hands.run(`((link, { request } = link) => {
    const told = new Promise((settle) => (window.catchUp = settle));
    link.request = (...asked) => told.then(() => request(...asked));
  })(film.player.link())`);
  // The whole drag, release included, is over before the film has answered anything.
  await hands.drag(await hands.middleOf('[data-stage-selection]'), [40, 30]);
  await hands.run('catchUp()');
  await expect.poll(hands.labels, OFTEN).toEqual([...steps, 'Move layer']);
  await hands.run('film.history.step("undo")');
  await hands.rest();
});

test('clips that were chosen together on the timeline move together on the picture, as one step', async () => {
  await hands.run('studio().selectOnStage(null, null)');
  const [before, steps] = [await hands.read(), await hands.labels()];
  await hands.page.locator(hands.cell('first-boat')).click();
  for (const id of ['every-morning', 'music']) await hands.page.locator(hands.cell(id)).click({ modifiers: ['Shift'] });
  // Measured inside the film and so in its own pixels, whatever the size of the picture in the
  // window. Rounding keeps fractions out of the comparison.
  const places = `['first-boat', 'every-morning'].map((id) => {
    const { x, y } = document.getElementById(id).getBoundingClientRect();
    return [x, y].map(Math.round);
  })`;
  const [title, line] = (await shows(places)) as [[number, number], [number, number]];
  const { x, y, width, height } = (await hands.page.locator('[data-film-box]').boundingBox())!;
  // A tenth of the width is 192 pixels in a film 1920 wide. The check below asks for more than
  // 100, so it does not hang on the exact landing place.
  const to = [width * 0.1, height * 0.1] as [number, number];
  await hands.drag([x + width * 0.2, y + height * 0.22], to);
  // Three clips are chosen, but the music has no place on the picture and is not counted.
  await expect.poll(hands.labels, OFTEN).toEqual([...steps, 'Move 2 layers']);
  await hands.rest();
  const [titleNow, lineNow] = (await shows(places)) as [[number, number], [number, number]];
  expect(titleNow[0]).toBeGreaterThan(title[0] + 100);
  // Both must have gone the same way by the same amount, or their arrangement would be lost.
  expect(lineNow.map((at, side) => at - line[side]!)).toEqual(titleNow.map((at, side) => at - title[side]!));
  expect(await hands.run('studio().selectedElementIds.size')).toBe(3);
  await hands.run('film.history.step("undo")');
  await hands.rest();
  expect(await hands.read()).toBe(before);

  await hands.run('studio().selectOnStage(null, null)');
  await hands.run(`studio().select(['first-boat', 'every-morning'].map((id) => clip(id).key))`);
  await hands.page.locator('[data-stage-selection]').waitFor();
  await hands.page.keyboard.press('Control+ArrowRight');
  await expect.poll(hands.read, OFTEN).not.toBe(before);
  // The move that was undone is still among the labels, so the one made by key is expected beside
  // it and not in its place.
  expect(await hands.labels()).toEqual([...steps, 'Move 2 layers', 'Move 2 layers']);
  await hands.run('film.history.step("undo")');
  await hands.rest();
  expect(await hands.read()).toBe(before);
});

test('things that were chosen together go behind others in one step', async () => {
  await hands.run('studio().selectOnStage(null, null)');
  const [before, steps] = [await hands.read(), await hands.labels()];
  await hands.run(`studio().select(['first-boat', 'every-morning'].map((id) => clip(id).key))`);
  await hands.page.locator('[data-stage-selection]').waitFor();
  await hands.layerMenu('Send to back');
  // A z-index of `auto` gives NaN, which counts as 0 here. If the harbour has none, both titles
  // need a negative one to pass.
  const isBehind = `['first-boat', 'every-morning'].every((id) => {
    const [own, harbour] = [id, 'harbour'].map((one) => Number(getComputedStyle(document.getElementById(one)).zIndex) || 0);
    return own < harbour;
  })`;
  await expect.poll(() => shows(isBehind), OFTEN).toBe(true);
  await hands.rest();
  expect(await hands.labels()).toEqual([...steps, 'Send to back']);
  await hands.run('film.history.step("undo")');
  await hands.rest();
  expect(await hands.read()).toBe(before);
});

test('what is typed at once after a double press comes into the title, and is no command', async () => {
  await hands.run('studio().selectOnStage(null, null)');
  const [before, steps] = [await hands.read(), await hands.labels()];
  const { x, y, width, height } = (await hands.page.locator('[data-film-box]').boundingBox())!;
  await hands.page.mouse.dblclick(x + width * 0.2, y + height * 0.22);
  // Nothing is awaited between the double press and the keys, so the first letters may come before
  // the title can be typed in. They must not be lost.
  await hands.page.keyboard.type('Sold today');
  await hands.page.keyboard.press('Enter');
  await expect.poll(hands.read, OFTEN).toContain('>Sold today</h1>');
  await hands.rest();
  expect(await hands.labels()).toEqual([...steps, expect.stringMatching(/^Retype /)]);
  // Letters that were taken as shortcuts could have changed a tool, so both must still be the
  // selecting one.
  expect(await hands.run('[studio().previewTool, studio().activeTool]')).toEqual(['select', 'select']);
  await hands.run('film.history.step("undo")');
  await hands.rest();
  expect(await hands.read()).toBe(before);
});

test('what was picked on the picture is let go when the film leaves it, a clip chosen on the timeline is not', async () => {
  // A pair: the id of what is chosen on the picture, and whether the timeline has a chosen clip.
  // Both have to be let go together.
  const chosen = () => hands.run('[chosen()?.id ?? null, studio().selectedElementId !== null]');
  const { x, y, width, height } = (await hands.page.locator('[data-film-box]').boundingBox())!;
  const before = (await hands.run('film.player.playhead.time()')) as number;
  await hands.run('studio().selectOnStage(null, null)');
  await hands.page.mouse.click(x + width * 0.2, y + height * 0.22);
  await expect.poll(chosen, OFTEN).toEqual(['first-boat', true]);
  await hands.seek(12);
  await expect.poll(chosen, OFTEN).toEqual([null, false]);
  await hands.page.locator(hands.cell('first-boat')).click();
  await hands.seek(13);
  // Nothing is supposed to change here, so there is no new value to poll for. The wait gives a
  // late release of the choice time to show.
  await hands.painted();
  expect(await chosen()).toEqual(['first-boat', true]);
  await hands.seek(before);
});

test('a rectangle drawn over the ground chooses what it touches; Escape in mid-drag leaves all as it was', async () => {
  await hands.run('studio().selectOnStage(null, null)');
  const [before, steps] = [await hands.read(), await hands.labels()];
  const { x, y, width, height } = (await hands.page.locator('[data-film-box]').boundingBox())!;
  // Begins four pixels from the left edge, on the ground, because a press on a layer would move
  // that layer instead.
  await hands.drag([x + 4, y + height * 0.25], [width * 0.4, height * 0.25]);
  const chosen =
    'studio().stageSelection ? [studio().stageSelection, ...studio().stageOthers].map(({ id }) => id) : []';
  // The rectangle may touch other layers too, so the two titles only have to be among the chosen.
  await expect.poll(() => hands.run(chosen), OFTEN).toEqual(expect.arrayContaining(['first-boat', 'every-morning']));
  await hands.page.locator('[data-stage-other]').first().waitFor();

  await hands.page.mouse.move(x + width * 0.15, y + height * 0.35);
  await hands.page.mouse.down();
  await hands.page.mouse.move(x + width * 0.25, y + height * 0.45, { steps: 4 });
  // Makes sure that the drag has reached the picture before Escape. Otherwise the return to 164
  // would prove nothing.
  await expect.poll(() => shows(`${title}.offsetLeft > 170`), OFTEN).toBe(true);
  await hands.page.keyboard.press('Escape');
  // The button comes up after Escape, and this must not write the abandoned move.
  await hands.page.mouse.up();
  await expect.poll(() => shows(`${title}.offsetLeft`), OFTEN).toBe(164);
  await hands.rest();
  expect([await hands.read(), await hands.labels()]).toEqual([before, steps]);
});

test('a declared motion runs in the preview, and goes with its declaration', async () => {
  const value = JSON.stringify({ start: 2, duration: 2, from: { x: 0 }, to: { x: 200 } });
  const change = JSON.stringify({ type: 'attribute', property: 'vna-studio-motion', value });
  const left = () => shows('document.querySelector("#harbour").getBoundingClientRect().x');
  await hands.run(`edits.handleDomAttributesCommit({ id: 'harbour', label: 'Harbour' }, [${change}])`);
  // The playhead stands at 3, halfway through a motion that runs from 2 to 4, so the harbour is at
  // 100 of its 200 pixels.
  await expect.poll(left, OFTEN).toBe(100);
  await hands.run('film.history.step("undo")');
  await expect.poll(left, OFTEN).toBe(0);
});

test('what lies in a scene is timed by the clock of the film', async () => {
  await hands.seek(12.5);
  await hands.run(`hooks.selectByDomId('head')`);
  await hands.typeInInspector('End', '0:12.1');
  const scene = () => hands.read('compositions/timetable.html');
  // The end was typed in film time and is stored in the scene's own. There it is 0.6 + 2 = 2.6,
  // which puts the start of the scene at 12.1 − 2.6 = 9.5 in the film.
  await expect.poll(scene, OFTEN).toMatch(/id="head"[^>]* data-start="0.6" data-duration="2"/);
  await hands.run('film.history.step("undo")');
  await hands.rest();
  await hands.seek(3);
});

test('a dropped video gives up its sound, which is moved, brought back in sync and merged', async () => {
  // Waits for the label as well as for rest, since each step works on the clips that the one
  // before has left.
  const step = async (label: string, work: () => Promise<unknown>) => {
    await work();
    await expect.poll(async () => (await hands.labels()).at(-1), OFTEN).toBe(label);
    await hands.rest();
  };
  const drop = `edits.onMediaDrop([{ source: 'project', path: 'assets/numbered.mp4' }], { start: 1, track: 0, insertRow: 1 })`;
  await step('Dropped on timeline', () => hands.run(drop));
  await step('Detach audio', () => hands.clipMenu('numbered', 'Detach audio'));
  // The video starts at 1, so this puts its sound 1.5 seconds behind it.
  await step('Move numbered', () => hands.run(`edits.onMoveElement(clip('numbered-audio'), { start: 2.5 })`));
  await step('Move into Sync', () => hands.clipMenu('numbered-audio', 'Move into Sync'));
  await step('Group 2 voice clips', () => hands.run(`edits.onGroupClips(['music', 'numbered-audio'], 'voices')`));
  await step('Quieter', () => hands.run(`edits.onSetAudioGroupAttributeQuiet('voices', 'volume', '0.5', 'Quieter')`));
  // The volume was set on the group, and is read here through one of its members.
  expect(await hands.run(`clip('music').audioGroupVolume`)).toBe(0.5);
  await step('Merge audio back into video', () => hands.clipMenu('numbered', 'Merge audio back into video'));
  // The lookahead searches the whole file: neither the separate sound nor a muted mark may be left
  // once the video has its sound back.
  expect(await hands.read()).toMatch(/^(?![^]*(?:numbered-audio|muted))[^]*<video id="numbered"[^>]*data-start="1"/);
  await step('Silence “one”', () =>
    hands.run(`edits.words.mute({ src: 'assets/numbered.mp4', from: 1, to: 2, text: 'one' })`),
  );
  // The word lies from 1 to 2 in the file and the clip starts at 1 in the film, so the silent
  // piece starts at 2.
  expect(await hands.run(`studio().elements.filter(({ volume }) => volume === 0).map(({ start }) => start)`)).toEqual([
    2,
  ]);
});

test('titles that were grouped are as wide as their words again afterwards', async () => {
  const chosen = (id: string) => `(await hooks.selectByDomId('${id}'), chosen())`;
  // Gives the width in pixels written in the title's tag, or undefined if there is none. Grouping
  // writes one, and ungrouping has to take it away, or the box would no longer follow its words.
  const size = () => hands.read().then((html) => /<h1[^>]* id="first-boat"[^>]*(width: \d+px)/.exec(html)?.[1]);
  await hands.run(`edits.groupSelection([${chosen('first-boat')}, ${chosen('every-morning')}])`);
  await expect.poll(() => shows(has('#group-1')), OFTEN).toBe(true);
  await hands.rest();
  expect(await size()).toBeDefined();
  await hands.run(`edits.ungroupSelection({ id: 'group-1', label: 'Group' })`);
  await expect.poll(() => shows(has('#group-1')), OFTEN).toBe(false);
  await hands.rest();
  expect([await size(), await shows(`${title}.offsetLeft`)]).toEqual([undefined, 164]);
});

test('a film that lies about its files and brings handlers along writes nothing else, and runs nothing in the page', async () => {
  // Changes the film's live document and not its file. The title now claims to come from
  // notes.html, which has an element of the same id, so an edit that believed it would land there.
  await shows(
    `${title}.setAttribute("data-composition-file", "notes.html"), ${title}.setAttribute("onerror", "top.ran = 1")`,
  );
  await hands.choose('first-boat');
  expect(await hands.run(`edits.onSetStyle('color', 'red')`)).toMatchObject({ status: 'refused' });
  expect([await hands.read('notes.html'), await hands.page.evaluate('globalThis.ran')]).toEqual([
    '<h1 id="first-boat">Private</h1>',
    undefined,
  ]);
  // Plain quotes leave `${depth}` and `${label}` to be filled in by the page.
  const layers = await hands.run<string[]>('(await hooks.layers()).map(({ depth, label }) => `${depth} ${label}`)');
  expect(layers.slice(0, 2)).toEqual(['0 Harbour at first light', '1 Harbour picture']);
});

test('what stands in a field as the window closes is kept', async () => {
  await hands.choose('every-morning');
  const before = await hands.read();
  const panel = await hands.inspect();
  // Filling does not leave the field, so the value has not been handed over by moving on from it.
  await panel.getByRole('textbox', { name: 'W', exact: true }).fill('700');
  await hands.page.evaluate('vantoraLastEdits()');
  // Read once and without polling: when the call has returned, the edit has to be in the file, as
  // a closing window leaves no time for more.
  expect(await hands.read()).not.toBe(before);
});
