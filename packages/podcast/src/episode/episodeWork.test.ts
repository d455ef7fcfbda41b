/*
 * Checks which words the shot planning leaves in an episode, and which caption files are left over
 * once a new page is written. `say` turns a sentence into timed words, so cases can be told in
 * text and seconds, and the results are compared as text again.
 */
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { expect, test } from 'vitest';
import { leftoverCaptions } from './captionFiles.ts';
import { episodeWork } from './episodeWork.ts';

/** Two words a second. */
const say = (text: string): RecordedWord[] =>
  text.split(' ').map((word, at) => ({ text: word, start: at / 2, end: at / 2 + 0.45, seat: 0, id: `w${at}` }));

// The words start at 0, 0.5, 1 and so on. A camera that stops at 1.6 breaks off in the second
// "we", so the whole second sentence goes. In the last case filming begins at 1, with the third
// word: one of the twenty pairs is lost, and the rest stays though no sentence begins there.
test.each([
  {
    why: 'the last word runs on behind the sound',
    said: 'We left. Then we slept.',
    ends: 2.3,
    kept: /^We left.*slept\.$/,
  },
  { why: 'the camera stops in a sentence', said: 'We left. Then we slept.', filmed: [0, 1.6], kept: /^We left\.$/ },
  {
    why: 'the camera starts in a sentence',
    said: 'So we left. Then we slept.',
    filmed: [0.7, 9],
    kept: /^Then we slept\.$/,
  },
  {
    why: 'no sentence ends for long',
    said: `${'and on '.repeat(20)}it went.`,
    filmed: [1, 99],
    kept: /^(and on ){19}it went\.$/,
  },
])('what an episode keeps where $why', ({ ends, filmed: [from, to] = [0, 99], kept, said }) => {
  const words = say(said);
  const duration = ends ?? words.at(-1)!.end + 0.5;
  // The 99 stands for an open end and is brought down to the duration.
  const [start, end] = [from!, Math.min(to!, duration)];
  const { played } = episodeWork.shots({
    ...{ words, duration, turns: [{ seat: 0, start: 0, end: duration }], overlaps: [], labels: undefined },
    clips: [{ camera: 'A', rel: 'a.mp4', start, mediaStart: 0, duration: end - start }],
    settings: { style: 'calm', silence: 'off', fillers: 'off', noise: 'keep', production: 'keep' },
  });
  expect(played.map(({ text }) => text).join(' ')).toMatch(kept);
});

test('an answer that is only a sound is no pause', () => {
  // Each "x" takes up half a second and is dropped after timing, which leaves 1.05 seconds of
  // quiet on both sides of "Mhm."
  const words = say('Is it cold? x x Mhm. x x How cold?').filter(({ text }) => text !== 'x');
  const { played } = episodeWork.shots({
    ...{ words, duration: 6, turns: [], overlaps: [], labels: undefined, clips: [] },
    settings: { style: 'calm', silence: 'faster', fillers: 'cut', noise: 'keep', production: 'keep' },
  });
  expect(played.map(({ text }) => text)).toContain('Mhm.');
});

test('captions go when no page shows them any more, however it writes their name', () => {
  const captions = ['a', 'b', 'c', 'd'].map((name) => `compositions/captions-${name}.html`);
  // The page names a in other case, b is newly written, and a scene names c without its folder, so
  // d alone is left.
  const left = leftoverCaptions(captions, {
    html: '<div data-composition-src="Compositions/Captions-A.html"></div>',
    files: { 'compositions/captions-b.html': 'new' },
    others: { 'compositions/intro.html': '<div data-composition-src="captions-c.html"></div>' },
  });
  expect(left).toEqual(['compositions/captions-d.html']);
});
