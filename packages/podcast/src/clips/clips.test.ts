/*
 * Checks the parts of clip finding that work on words alone, without a project or media: titles
 * and key words, the search by words, the reading of a model's answer, and the fitting of a title.
 * An invented talk with a fixed rhythm is shared by the search and the model test, so expected
 * starts are simply sentence number times four.
 */
import type { EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import { expect, test } from 'vitest';
import { askForClips } from './askForClips.ts';
import { findClips } from './findClips.ts';
import { reelWords } from './reelWords.ts';
import { fitTitle } from './titleCard.ts';

// The second row has no sentence end to stop at, so its title breaks off after ten words; the last
// has no word at all and gives null twice.
test.each([
  { said: 'We raised 40 million dollars. Then it went', title: 'We raised 40 million dollars', word: '40' },
  {
    said: 'so I went to Paris with her and never came back again at all',
    title: 'so I went to Paris with her and never came',
    word: 'Paris',
  },
  { said: 'it is about the weather', title: 'it is about the weather', word: 'weather' },
  { said: '…', title: null, word: null },
])('a title and a word out of “$said”', ({ said, ...found }) => {
  expect(reelWords(said.split(' ').map((text) => ({ text })))).toEqual(found);
});

/** A sentence every four seconds, each by the next person. */
const talk = (sentences: readonly string[]): EpisodeWord[] =>
  sentences.flatMap((sentence, at) =>
    sentence.split(' ').map((text, word, all) => {
      // Words spread over 3.6 of the 4 seconds, so at least 0.4 seconds of silence precede each
      // next sentence.
      const start = at * 4 + (word * 3.6) / all.length;
      return { text, start, end: start + 3.4 / all.length, seat: at % 2 };
    }),
  );
const plain = 'We talked about it for a while.';
/**
 * The striking sentences are numbers 1, 11 and 20, hence the starts 4, 44 and 80 below.
 */
const said = talk([
  plain,
  'How did you get there?',
  'I sold one million of them.',
  ...Array(8).fill(plain),
  'And nobody ever told me that.',
  ...Array(8).fill(plain),
  'This never works with our sponsor today.',
  ...Array(6).fill(plain),
]);

test('moments are found by the words alone: whole sentences, apart, the strongest first', () => {
  const clips = findClips(said);
  expect(clips.map(({ reason, score, start }) => [reason, score, start])).toEqual([
    ['turn', 0.72, 4],
    ['statement', 0.465, 44],
    ['statement', 0.186, 80],
  ]);
  expect(clips[0]).toMatchObject({ title: 'How did you get there', hook: 'How did you get there?' });
  for (const { end, start } of clips) expect(end - start).toBeGreaterThanOrEqual(15);
  // A laugh at 76 falls in sentence 19 and outranks the turn, which led before.
  expect(findClips(said, { laughs: [{ start: 76, end: 77 }], most: 1 })).toMatchObject([{ reason: 'laugh' }]);
});

test('of what a model picks, only what can be a clip counts; one that says nonsense has picked nothing', async () => {
  const { signal } = new AbortController();
  // Sentences count from 0. The second pick lasts under 8 seconds and the third overlaps the
  // first, so one remains.
  const answer =
    'Sure! [{"from":1,"to":6,"reason":"story","title":"A million","description":"How."},{"from":0,"to":1},{"from":2,"to":7}]';
  const asked = (text: string) => askForClips(said, async () => text, signal);
  expect(await asked(answer)).toMatchObject([{ start: 4, title: 'A million', description: 'How.', score: 1 }]);
  expect(await asked('[{"from": "x"}]')).toEqual([]);
});

test('a title is as large as its room allows, over as many lines as that takes', () => {
  const frame = { width: 1080, height: 1920 };
  const large = fitTitle('nobody told me', 'poster', frame, 400);
  const small = fitTitle('nobody had ever told me how much it would really cost us', 'poster', frame, 400);
  expect(large.lines.join(' ')).toBe('NOBODY TOLD ME');
  // One pixel of slack over the 400 allowed.
  expect([small.lines.length, small.size < large.size, small.height <= 401]).toEqual([3, true, true]);
});
