/*
 * Checks speaker numbering from its small steps up to whole recordings. The early tests use
 * handmade voices of two numbers; the last two run `numberSpeakers` on a sample talk, whose
 * transcript labels end in the expected seat. That comparison works because seats are handed out
 * in the order voices are first heard. The talk's paths are relative, so they depend on the
 * working directory.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { matchSeats, numberSpeakers } from './numberSpeakers.ts';
import { speakerTurns, speechWindows } from './speakerTurns.ts';
import { splitVoices } from './splitVoices.ts';
import { createPitchPrints, createVoicePrints } from './voicePrints.ts';

const word = (start: number, end: number, speaker = 'a', chunk = 0) => ({ start, end, speaker, chunk });

test('a turn bridges a second; stretches are cut into even windows, and the shortest tell nothing', () => {
  // The second word starts `gap` seconds after the first ends: 1 is still bridged, 1.2 opens a new
  // turn.
  const turns = (gap: number) => speakerTurns([word(0, 1), word(1 + gap, 3)])[0]!.turns.get('a');
  expect(turns(1)).toHaveLength(1);
  expect(turns(1.2)).toHaveLength(2);
  // 18 words of half a second last 9 seconds; at no more than 4 a window, that makes three of 3.
  const said = Array.from({ length: 18 }, (_, at) => ({ start: at / 2, end: at / 2 + 0.5 }));
  expect(speechWindows(said)).toEqual([0, 3, 6].map((start) => ({ start, end: start + 3 })));
  expect(speechWindows([{ start: 0, end: 1.2 }])).toEqual([]);
});

test('two people heard as one are told apart when the second speaks for long enough', () => {
  const sample = (voice: number[], seconds: number) => ({ voice, seconds });
  const one = [sample([1, 0], 4), sample([0.9, 0.1], 4), sample([1, 0.1], 4)];
  // The second voice has 2 + 2 = 4 seconds, just enough; with 1 + 2 = 3 below, it is not split
  // off.
  expect(splitVoices([...one, sample([0, 1], 2), sample([0.1, 1], 2)])?.other).toHaveLength(2);
  expect(splitVoices([...one, sample([0, 1], 1), sample([0.1, 1], 2)])).toBeUndefined();
});

test('whoever is more alike gets the seat; the other one a new one', () => {
  const seats = [{ voice: [1, 0] }];
  // Both are alike enough for the only seat, but `y` scores about 0.995 against 0.8 for `x`, so it
  // wins although it is listed second.
  const { matched, closest } = matchSeats(
    new Map([
      ['x', [0.8, 0.6]],
      ['y', [1, 0.1]],
    ]),
    seats,
  );
  expect([...matched]).toEqual([
    ['y', 0],
    ['x', 1],
  ]);
  expect(closest.get('x')).toEqual({ best: expect.closeTo(0.8, 5), second: null });
  expect(seats).toHaveLength(2);
});

test('the two voices of the sample talk keep their seats over parts that name them the other way round', async () => {
  const { words } = JSON.parse(await readFile('dev/films/talk/assets/talk.transcript.json', 'utf8')) as {
    words: { start: number; end: number; speaker: string }[];
  };
  // Labels are swapped from 28 seconds on, as if a second part had named the voices anew.
  const other: Record<string, string> = { speaker_0: 'speaker_1', speaker_1: 'speaker_0' };
  const heard = words.map((each) =>
    each.start < 28 ? { ...each, chunk: 0 } : { ...each, chunk: 1, speaker: other[each.speaker]! },
  );
  const { signal } = new AbortController();
  const numbered = await numberSpeakers(heard, createVoicePrints('dev/films/talk/assets/talk.mp4', heard, signal));
  expect(numbered.note).toBeUndefined();
  expect(numbered.words.map(({ seat }) => seat)).toEqual(words.map(({ speaker }) => Number(speaker.at(-1))));
  const failing = await numberSpeakers(heard, () => Promise.reject(new Error('no sound')));
  // Without voices nothing can be matched, so two speakers in each of two parts take four seats.
  expect(new Set(failing.words.map(({ seat }) => seat)).size).toBe(4);
  expect(failing.note).toContain('(no sound), so each part');
});

test('of two people who were heard as one each gets a seat; nobody is torn in two', async () => {
  const { words } = JSON.parse(await readFile('dev/films/talk/assets/talk.transcript.json', 'utf8')) as {
    words: { start: number; end: number; speaker: string }[];
  };
  const said = words.filter(({ start }) => start < 30).map((each) => ({ ...each, chunk: 0 }));
  const split = createPitchPrints('dev/films/talk/assets/talk.mp4', new AbortController().signal);
  // With a single part the voices are not compared across parts, so the outcome rests on `split`
  // alone.
  const seatsOf = async (heard: typeof said) =>
    (await numberSpeakers(heard, () => Promise.resolve(null), { split })).words.map(({ seat }) => seat);
  const right = said.map(({ speaker }) => Number(speaker.at(-1)));
  expect(await seatsOf(said)).toEqual(right);
  const apart = await seatsOf(said.map((each) => ({ ...each, speaker: 'one' })));
  // Whoever says two words in between is lost in the others' speech.
  expect(apart.filter((seat, at) => seat === right[at]).length / right.length).toBeGreaterThan(0.75);
  // Rules out a good score reached by giving everyone the same seat.
  expect(new Set(apart).size).toBe(2);
});
