/*
 * Checks what `pasteClips` makes of a small page: ids, styles, tweens, file addresses and
 * refusals, and at the end the markup that `insertMedia` writes. Most cases paste the title 4
 * seconds later, so a tween at 1 is expected at 5. The expectations are on the page's text, so
 * they also fix how a tween is written.
 */
import { idOfFile } from '@vantora/core/source/idOfFile.ts';
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import { expect, test, vi } from 'vitest';
import { clips } from '../tracks/clips.testkit.ts';
import { insertMedia } from './insertMedia.ts';
import { pasteClips } from './pasteClips.ts';

/**
 * The title runs from 1 to 3 seconds on row 1 and holds a part with an id of its own, which a copy
 * must rename too.
 */
const page = `<style>#title { top: 4px }</style>
<div data-composition-id="film" data-duration="9">
  <h1 id="title" data-start="1" data-duration="2" data-track-index="1" data-vna-id="vna-1">Hi <b id="part">you</b></h1>
</div>
<script>
const tl = gsap.timeline({ paused: true });
tl.from("#title", { y: 40, duration: 1 }, 1);
tl.to("#title", { keyframes: { x: [0, 9] }, repeat: 2 }, 2);
window.__timelines = { film: tl };
</script>`;
const [title] = clips(['title', 1, 1, 3]);
const copied = { page: 'index.html', html: page, clips: [title!] };
/**
 * The wanted id is still taken by the original, so the copy ends up as `title-2`.
 */
const place = { page: 'index.html', shift: 4, copyOf: () => ({ id: 'title', authoredTrack: 2 }) };

test('a copy has an id, looks and tweens of its own, and none of its parts stands twice', () => {
  // The start 1 + 4.0002 is rounded to 5, and the tweens are shifted by that rounded difference,
  // so clip and tween stay together.
  const after = pasteClips(page, copied, { ...place, shift: 4.0002 }); // a playhead knows no whole frames
  expect(after).toMatch(/<h1 id="title-2" data-start="5" data-duration="2" data-track-index="2"/);
  expect(after).toContain('tl.from("#title-2", { y: 40, duration: 1 }, 5);');
  expect(after).toMatch(/#title-2[^{]*\{ top: 4px \}/);
  // The copy's part has become `part-2`, which leaves the original as the single match.
  expect(after.match(/id="part"/g)).toHaveLength(1);
  const ids = [...after.matchAll(/data-vna-id="([^"]+)"/g)].map(([, id]) => id);
  expect(new Set(ids).size).toBe(ids.length);
});

test('what moves a part of a clip moves that of its copy, at its own time', () => {
  // In turn: a part named through the clip, the clip in a list of selectors, a bare selector that
  // also meets the copy's part, and one that meets neither clip.
  const tweens = [
    'tl.from("#title b", { x: 1 }, 1.5);',
    'tl.to("#title, #moon", { y: 1 }, 2);',
    'tl.to("b", { opacity: 0 }, 2.5);',
    'tl.to("#moon b", { y: 1 }, 2);',
  ];
  const html = page.replace('window.', `${tweens.join('\n')}\nwindow.`);
  const after = pasteClips(html, { ...copied, html }, place);
  // The bare "b" has to leave the copy out, or the copy's part would fade at 2.5 as well as at its
  // own 6.5. The tween on "#moon b" stays untouched and is not copied.
  expect(after.split('\n').filter((line) => /#title(?:-2)? |#moon|"b/.test(line) && line.startsWith('tl.'))).toEqual([
    ...tweens.slice(0, 2),
    'tl.to("b:not(#title-2, #title-2 *)", { opacity: 0 }, 2.5);',
    tweens[3],
    'tl.from("#title-2 b", { x: 1 }, 5.5);',
    'tl.to("#title-2 b", { opacity: 0 }, 6.5);',
  ]);
  // Of the list "#title, #moon" only the title was copied, so the new tween aims at that copy
  // alone.
  expect(after).toContain('tl.to("#title-2", { y: 1 }, 6);');

  // A copy of the copy, now from 5 to 7 seconds: its tween at 6.5 comes out at 10.5, and the bare
  // selector gains a second exclusion beside the first.
  const [second] = clips(['title-2', 2, 5, 7]);
  const again = pasteClips(
    after,
    { ...copied, html: after, clips: [second!] },
    { ...place, copyOf: () => ({ id: 'title-3', authoredTrack: 2 }) },
  );
  expect(again.match(/tl.*"b.*/g)).toEqual([
    'tl.to("b:not(#title-2, #title-2 *):not(#title-3, #title-3 *)", { opacity: 0 }, 2.5);',
  ]);
  expect(again).toContain('tl.to("#title-3 b", { opacity: 0 }, 10.5);');
});

// Two pieces after the split mean that the attribute with this value occurs once, on the original.
test.each(['data-room="title"', 'data-transition="wipe"'])('a copy does not share %s with its original', (own) => {
  const html = page.replace('data-start', `${own} data-start`);
  expect(pasteClips(html, { ...copied, html }, place).split(own)).toHaveLength(2);
});

// With the original removed its id is free again, and with a shift of 0 the times stay as well.
test('what was cut comes back as it was, its tweens too', () => {
  const after = pasteClips(
    editComposition(page, (session) => session.dispatch({ type: 'removeElement', target: { id: 'title' } })),
    copied,
    { ...place, shift: 0 },
  );
  expect(after).toMatch(/<h1 id="title" data-start="1"/);
  expect(after).toMatch(/tl\.from\("#title", \{.*y: 40.*\}, 1\)/);
  expect(after).toContain('tl.to("#title", { keyframes: { x: [0, 9] }, repeat: 2 }, 2);');
});

test.each([
  { vars: '{ y: far }', comes: false },
  { vars: '{ y: 1, duration: far }', comes: false },
  { vars: '{ keyframes: [{ y: 1 }, { y: far }] }', comes: false },
  { vars: '{ y: 1, onStart: () => tl.pause() }', comes: false },
  { vars: '{ y: 1, onUpdate: () => count.now++ }', comes: false },
  { vars: '{ y: "+=9" }', comes: true },
  { vars: '{ y: (at) => Math.abs(at) }', comes: true },
])('no tween goes into a script that lacks its names: $vars', ({ vars, comes }) => {
  // `far` comes from the window and `count` is an object that changes, so neither has a fixed
  // value to write in their place.
  const html = page.replace(
    'tl.from(',
    `const far = innerWidth, count = { now: 0 };\ntl.to("#title", ${vars}, 1);\ntl.from(`,
  );
  // The same page with its script's timeline renamed, and without the added names: being the same
  // page is not enough to bring a tween along.
  const rewritten = page.replaceAll(/\btl\b/g, 'film');
  let leftOut = false;
  const has = (into: string, path: string) =>
    pasteClips(into, { ...copied, html }, { ...place, page: path, onLeftOut: () => (leftOut = true) }).includes(
      `("#title-2", ${vars}, 5)`,
    );
  // The three targets are the page as copied, the same page rewritten, and another page. The first
  // has the names, so the tween comes there in every case.
  expect([has(html, 'index.html'), has(rewritten, 'index.html'), has(page, 'one.html')]).toEqual([true, comes, comes]);
  expect(leftOut).toBe(!comes);
});

// Values are written so that the script still parses: -3 gets brackets, since `1 --3` would not,
// and so does 2 before `.toFixed()`. The `far` that is a function's own parameter stays a name,
// and the text holding `</script>` is escaped so that it cannot end the script element.
test.each([
  ['{ y: far, duration }', '{ y: 2, duration: 0.5 }'],
  ['{ keyframes: [{ y: 1 -back }, { y: (far) => far }] }', '{ keyframes: [{ y: 1 -(-3) }, { y: (far) => far }] }'],
  ['{ color: look.colors[1], x: far.toFixed() }', '{ color: "red", x: (2).toFixed() }'],
  ['{ text: tag }', String.raw`{ text: "\u003c/script>" }`],
])('constants go along as their values where the script lacks them: %s', (vars, written) => {
  const constants = String.raw`const far = 2, back = -3, duration = 0.5, tag = "<\/script>", look = { colors: [0, "red"] };`;
  // The tween's time is a constant as well: `far` is 2, so the copy's tween stands at 6 in both
  // pages.
  const html = page.replace('tl.from(', `${constants}\ntl.to("#title", ${vars}, far);\ntl.from(`);
  const onLeftOut = () => expect.unreachable();
  const paste = (into: string, path: string) =>
    pasteClips(into, { ...copied, html }, { ...place, page: path, onLeftOut });
  expect(paste(html, 'index.html')).toContain(`("#title-2", ${vars}, 6)`);
  expect(paste(page, 'one.html')).toContain(`("#title-2", ${written}, 6)`);
});

test('a tween whose time is worked out stays behind, and that is told; one that a loop makes comes along', () => {
  const html = (tween: string) => page.replace('window.', `${tween};\nwindow.`);
  const onLeftOut = vi.fn();
  const paste = (tween: string) => pasteClips(html(tween), { ...copied, html: html(tween) }, { ...place, onLeftOut });
  // The loop is written out into single tweens before copying, which gives this one a plain time:
  // 2 + 4 = 6.
  expect(paste('["#title"].forEach((one) => tl.to(one, { x: 1 }, 2))')).toContain('tl.to("#title-2", { x: 1 }, 6)');
  expect(onLeftOut).not.toHaveBeenCalled();
  // Nothing in the script tells what `later()` gives, so there is no time to shift.
  paste('tl.to("#title", { x: 1 }, later())');
  expect(onLeftOut).toHaveBeenCalledOnce();
});

test('a part is copied beside itself, a scene in a folder finds the same files, and code is not doubled', () => {
  const part = { ...copied, clips: [], parts: [{ id: 'part', label: 'Part' }] };
  // The copy follows its original inside the same heading instead of going to the end of the
  // composition.
  expect(pasteClips(page, part, place)).toMatch(/you<\/b>\s*<b id="part-2"[^>]*>you<\/b>\s*<\/h1>/);
  const holding = (inside: string) => ({ ...copied, html: page.replace('Hi', inside) });
  expect(pasteClips(page, holding('<img src="a.png">'), { ...place, page: 'scenes/one.html' })).toContain(
    'src="../a.png"',
  );
  // This scene names its picture from the project's folder. `has` confirms that such a file exists
  // there, so the address stays as it is.
  const scene = { ...holding('<img src="assets/a.png">'), page: 'scenes/one.html' };
  const has = (path: string) => path === 'assets/a.png';
  expect(pasteClips(page, scene, { ...place, has })).toContain('src="assets/a.png"');
  expect(() => pasteClips(page, holding('<i onclick="go()"></i>'), place)).toThrow('runs code');
});

// The ids come from the file names: a space becomes a hyphen, and a name that starts with a digit
// gets `clip-` in front. Addresses and labels are escaped each in its own way, `%20` in the one
// and `&quot;` in the other.
test.each([
  {
    path: 'assets/Two words.mp4',
    kind: 'video',
    tag: '<video id="two-words" class="clip" src="assets/Two%20words.mp4"',
  },
  { path: 'assets/7.png', kind: 'image', tag: '<img id="clip-7"' },
  { path: 'a"b.mp3', kind: 'audio', tag: 'data-label="a&quot;b"' },
] as const)('$path becomes a clip', ({ path, kind, tag }) => {
  const after = insertMedia(page, [{ id: idOfFile(path), path, kind, start: 1, duration: 2, track: 4 }], 'index.html');
  expect(after).toContain(tag);
  expect(after).toMatch(/data-start="1" data-duration="2" data-track-index="4"/);
});
