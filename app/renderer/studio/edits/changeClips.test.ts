/*
 * Checks that new times and rows of clips reach the file's text together with what depends on
 * them: tweens, clips that start after others, word pins, and the lanes of loudness and speed.
 * Most cases change one clip on a small page and look for pieces of the resulting text. Some make
 * the same change twice, since a second run must leave the text alone.
 */
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import { expect, test } from 'vitest';
import { clips } from '../tracks/clips.testkit.ts';
import { changeClips, timesAhead } from './changeClips.ts';

/**
 * `title` runs from 1 to 5 and `next` starts half a second after its end, at 5.5, which is also
 * where its tween stands. Moving or stretching `title` must therefore shift that tween too.
 */
const page = `<div data-composition-id="film" data-duration="9">
  <h1 id="title" data-start="1" data-duration="4" data-track-index="1">Hi</h1>
  <p id="next" data-start="title + 0.5" data-duration="2">There</p>
</div>
<script>
const tl = gsap.timeline({ paused: true });
tl.from("#title", { y: 40, duration: 1 }, 1);
tl.to("#next", { x: 40, duration: 1 }, 5.5);
window.__timelines = { film: tl };
</script>`;
const [title] = clips(['title', 1, 1, 5]);

// Stretching `title` from 4 to 8 seconds doubles its tween from 1 to 2 seconds. The clip then ends
// at 9, so the tween of `next` goes from 5.5 to 9.5: it is shifted by 4, not stretched.
test.each([
  {
    why: 'tweens move with their clip',
    change: { start: 2 },
    tag: 'data-start="2" data-duration="4"',
    tween: 'duration: 1 }, 2)',
    next: '6.5)',
  },
  {
    why: 'and stretch with it',
    change: { duration: 8 },
    tag: 'data-duration="8"',
    tween: 'duration: 2 }, 1)',
    next: '9.5)',
  },
  {
    why: 'a row is a number, nothing else',
    change: { track: 3 },
    tag: 'data-track-index="3"',
    tween: 'duration: 1 }, 1)',
    next: '5.5)',
  },
])('$why', ({ change, tag, tween, next }) => {
  const after = changeClips(page, [{ clip: title!, ...change }]);
  expect(after).toContain(tag);
  expect(after).toContain(tween);
  expect(changeClips(after, [{ clip: title!, ...change }]), 'done twice it is the same').toBe(after);
  expect(after).toContain('data-start="title + 0.5"');
  expect(after, 'what follows it comes along').toContain(`tl.to("#next", { x: 40, duration: 1 }, ${next}`);
});

// Tweens placed relative to one another would drag their neighbours along, so the places that
// depended on the moved tween are written as numbers. In the first case `title` began at 0.2 and
// ended at 0.7 with GSAP's default length of 0.5. It moves to 1.2, and the tween after it is held
// at 0.7.
test.each([
  [
    'tl.from("#next", { y: 1 }).from("#title", { y: 4 }, "<0.2").to("#next", { x: 4 });',
    'tl.from("#next", { y: 1 }).from("#title", { y: 4 }, 1.2).to("#next", { x: 4 }, 0.7);',
  ],
  [
    'tl.addLabel("in", 1).from("#title", { y: 4 }, "in").to("#next", { x: 4 }, "in+=0.5");',
    'tl.addLabel("in", 1).from("#title", { y: 4 }, 2).to("#next", { x: 4 }, "in+=0.5");',
  ],
  [
    'tl.from("#next b", { y: 1, stagger: 0.1 }).from("#title", { y: 4 }, "-=0.2").to("#next", { x: 4 });',
    'tl.from("#next b", { y: 1, stagger: 0.1 }).from("#title", { y: 4 }, 1.4).to("#next", { x: 4 }, 0.9);',
  ],
  [
    '["#title", "#next"].forEach((who, at) => tl.from(who, { y: 4 }, at));',
    'tl.from("#title", { y: 4 }, 1);\ntl.from("#next", { y: 4 }, 1);',
  ],
])('a tween that others place, or a loop makes, moves with its own clip alone: %s', (tweens, moved) => {
  // The start of `next` becomes a plain 5.5 here, so it no longer follows `title` and its tweens
  // have to stay put. The two `b` elements give the staggered case something to count: 0.5 plus
  // one step of 0.1 ends at 0.6.
  const html = page
    .replace(/tl\.from[^]*5\.5\);/, tweens)
    .replace('title + 0.5', '5.5')
    .replace('There', '<b></b><b></b>');
  expect(changeClips(html, [{ clip: title!, start: 2 }])).toContain(moved);
});

test('what a hand moves no longer follows the words that it was pinned to, unless their recording moves along', () => {
  const pinned = page.replace('id="title"', 'id="title" data-words-pin="talk.mp4 1 2"');
  const [talk] = clips(['next', 2, 5, 2]);
  const changes = [{ clip: title!, start: 2 }];
  expect(changeClips(pinned, changes)).not.toContain('data-words-pin');
  // The start is the one it has already, and a new row alone does not loosen the pin.
  expect(changeClips(pinned, [{ clip: title!, start: 1, track: 3 }])).toContain('data-words-pin');
  expect(changeClips(pinned, [...changes, { clip: { ...talk!, tag: 'video' }, start: 7 }])).toContain('data-words-pin');
});

// The number must be rounded the same way in both places, which is what 2.00004 tries out. The row
// is not among the times told ahead, and a start that is not a number leaves nothing to tell.
test.each([
  { change: { start: 2.00004, duration: 4, track: 2 }, told: ['data-start'] },
  { change: { start: 2, duration: 3, playbackStart: 1 }, told: ['data-start', 'data-duration', 'data-media-start'] },
  { change: { start: Number.NaN, duration: 3 }, told: [] },
])('what the film is told first of $change is what the file gets', ({ change, told }) => {
  // Without a `vnaId` nothing would be told ahead, and the loop below would have nothing to
  // compare.
  const asked = { clip: { ...title!, vnaId: 'vna-title' }, ...change };
  const attributes = timesAhead(asked).flatMap((element) => element.attributes);
  expect(attributes.map(([name]) => name)).toEqual(told);
  for (const [name, value] of attributes) expect(changeClips(page, [asked])).toContain(`${name}="${value}"`);
});

test('loudness and speed stay with what is heard when a clip is trimmed at its beginning', () => {
  const lane = (target: string, ...points: number[][]) => ({ target, points: points.map(([t, v]) => ({ t, v })) });
  const lanes = (...all: object[]) => JSON.stringify({ version: 1, lanes: all });
  const before = lanes(lane('volume', [3, 1], [4, 0.2]), lane('rate', [0, 2]));
  const html = `<audio id="hum~" data-start="0" data-duration="9" data-media-start="1" data-automation='${before}'></audio>`;
  const [hum] = clips(['hum~', 0, 0, 9]);
  // Trims 2 seconds off the beginning. At double speed these are 4 seconds of the recording, so it
  // begins at 1 + 4 = 5 and not at the 3 asked for. The volume points at 3 and 4 move to 1 and 2,
  // and a point at 0 holds the value before them.
  const trim = { clip: hum!, start: 2, duration: 7, playbackStart: 3 };
  const after = changeClips(html, [trim]);
  const element = parseComposition(after).getElementById('hum~')!;
  expect(element.getAttribute('data-automation')).toBe(
    lanes(lane('volume', [0, 1], [1, 1], [2, 0.2]), lane('rate', [0, 2])),
  );
  expect(element.getAttribute('data-media-start')).toBe('5');
  expect(changeClips(after, [trim]), 'done twice it is the same').toBe(after);
});

test('a clip that left the file is a sentence, and a removed one takes its tweens along', () => {
  const [lost] = clips(['lost', 1, 0, 2]);
  expect(() => changeClips(page, [{ clip: lost!, start: 2 }])).toThrow('“lost” is not in its file any more.');
  const inside = 'tl.from("#title b", { y: 1 }, 1);';
  const html = page.replace('Hi', '<b>Hi</b>').replace('window.', `${inside}\nwindow.`);
  const after = editComposition(html, (session) =>
    session.dispatch({ type: 'removeElement', target: { id: 'title' } }),
  );
  expect(after).not.toMatch(/title"|title b/);
  expect(after).toContain('#next');
  // Its start was written in terms of `title`, which is gone, so the last known time is put in its
  // place: 1 + 4 + 0.5.
  expect(after, 'what followed it stays where it was').toContain('id="next" data-start="5.5"');
});
