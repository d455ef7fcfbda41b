/*
 * Tries out speaking, word times, delivery settings, the search for voices and the replacing of
 * spoken words. Each test opens its own `making` with a project and closes it afterwards.
 * `making.tell` sets how a path of the service will answer, and `making.spent` lists the paths
 * that were paid for, which is how the tests show that nothing is ordered twice. Sounds are real
 * files in the project, so `speak` can prepare them and `hear` can check them.
 */
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { readdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hear } from '../../../../dev/speech/hear.ts';
import { speak } from '../../../../dev/speech/speak.ts';
import { openMaking } from '../making.testkit.ts';
import { cleanStretches, fixWords } from './fixWords.ts';
import { deliverySettings } from './delivery.ts';
import { findVoices } from './findVoices.ts';
import { makeSpeech, type SpeechParts, wordsOfSpeech } from './speech.ts';
import { createVoicePages } from './voicePages.ts';

let making: Awaited<ReturnType<typeof openMaking>>;
let project: string;
let parts: SpeechParts;
const { signal } = new AbortController();

beforeEach(async () => {
  making = await openMaking();
  ({ project } = making);
  // A mock, so that a test can see which words were kept for which file.
  parts = { ...making.parts, keepWords: vi.fn(async () => null) };
});
afterEach(() => making.close());

test('a voice speaks a text once, however often it is asked for, also when the answer was lost', async () => {
  // The order arrives but its answer is lost, so the same call has to find it again without paying
  // twice.
  await making.tell('orders', { path: '/v3/voices/speech', how: 'drop' });
  const wish = { text: 'one two three', voice_id: 'voice00' };
  const ask = () => makeSpeech(project, wish, { callKey: 'greeting', signal }, parts);
  const made = await ask();
  if ('answer' in made) throw new Error(made.answer);
  expect(made.words.map(({ text }) => text)).toEqual(['one', 'two', 'three']);
  // Listens to the file itself, since the words in the answer could be right while the sound is
  // not.
  expect((await hear(join(project, made.path))).map(({ word }) => word)).toEqual([1, 2, 3]);
  expect(parts.keepWords).toHaveBeenCalledWith(project, made.path, made.words);
  // The second call takes the saved path, so file, seconds and words must equal the first ones.
  expect(await ask()).toEqual(made);
  // Only the name changes; the saved entry must still lead to the file, now with its new path.
  await rename(join(project, made.path), join(project, 'assets/greeting.mp3'));
  expect(await ask(), 'under another name').toEqual({ ...made, path: 'assets/greeting.mp3' });
  // Three calls so far, one payment.
  expect(await making.spent()).toEqual(['/v3/voices/speech']);

  // One that the service has lost is made anew by the next try.
  const other = () => makeSpeech(project, { ...wish, text: 'four' }, { callKey: 'other', signal }, parts);
  // The closing slash sets this apart from the path that takes orders: it is reading the job that
  // fails.
  await making.tell('orders', { path: '/v3/voices/speech/', how: 'refuse', status: 404, times: 3 });
  // `Try again` stands in the answer of the branch that clears the record, which lets the next
  // call with the same key succeed.
  expect(await other()).toMatchObject({ answer: expect.stringContaining('Try again') });
  expect(await other()).toMatchObject({ words: [{ text: 'four' }] });
});

test('words are put together from characters where the service gives no others', () => {
  // Nine characters of a tenth of a second each, beginning with a space.
  const letters = ' Hi, you.'.split('').map((text, at) => ({ text, start_time: at / 10, end_time: (at + 1) / 10 }));
  // `Hi,` starts at 0.1, after the space, and ends at 0.5 because the space behind it counts
  // towards it; `you.` takes the rest with its full stop.
  expect(wordsOfSpeech({ original_characters: letters })).toEqual([
    { text: 'Hi,', start: 0.1, end: 0.5 },
    { text: 'you.', start: 0.5, end: 0.9 },
  ]);
  // Neither list has the right shape, which gives no words instead of an error.
  expect(wordsOfSpeech({ word_timestamps: 'none', original_characters: [{ text: 4 }] })).toEqual([]);
});

test.each([
  { kind: undefined, delivery: { emotion: 'calm', speed: 1.1 }, settings: { emotion: 'calm', speed: 1.1 } },
  {
    ...{ kind: 'professional', delivery: { speed: 1.4, emotion: 'calm' }, settings: { speed: 1.25 } },
    note: "This voice doesn't take emotion, so it spoke without. A professional clone speaks at 0.75 to 1.25, so speed was 1.25.",
  },
])('a voice takes what it can of how a text is said: $settings', ({ delivery, kind, ...told }) =>
  expect(deliverySettings(kind, delivery)).toEqual(told),
);

test('a voice is found by language and name; a busy service is left alone, and the next account hears nothing of the last', async () => {
  let who = 'ada';
  const pages = createVoicePages({ payer: parts.payer, who: () => who });
  const found = (await findVoices(pages, { language: 'de', words: 'greta', limit: 5 }, signal)) as { voices: object[] };
  expect(found.voices).toEqual([expect.objectContaining({ name: 'Greta (German)', language: 'German' })]);
  expect(found).toMatchObject({ your_clones: [], stock_voices: [{ name: 'Harbour' }] });
  expect(await pages.readAll('library')).toMatchObject({ voices: { length: 50 } });

  // The library was just read as `ada`; had `studio` been given those pages, the reads below would
  // not be refused.
  who = 'studio';
  await making.tell('orders', { path: '/v3/voices', how: 'busy', seconds: 30, times: 1 });
  // The service is busy for one request only, yet both reads get 429: the second is answered
  // within the 30 seconds without asking again.
  for (const _ of [1, 2]) expect(await pages.read('library')).toMatchObject({ status: 429 });
});

test('new words come in the voice of whoever speaks there, as long as what they replace', async () => {
  // Words 1 to 20 come from one speaker and 21 to 40 from another, so index 20 is the second
  // speaker's first word.
  const tones = await speak(join(project, 'assets/talk.wav'), '1-20 ^21-40');
  const words = tones.map(({ end, speaker, start, word }): TranscriptWord => ({
    id: `w${word}`,
    text: `${word}`,
    start,
    end,
    seat: speaker,
  }));
  // Stretches of seat `1` must lie within words 21 to 40, give or take a hundredth of a second.
  const second = cleanStretches(words, '1');
  expect(second.every(({ end, start }) => start >= words[20]!.start - 0.01 && end <= words.at(-1)!.end + 0.01)).toBe(
    true,
  );

  // Indexes 24 to 27 are the words 25 to 28: four words to be replaced.
  const at = { src: 'assets/talk.wav', start: words[24]!.start, end: words[27]!.end };
  const pages = createVoicePages({ payer: parts.payer, who: () => 'ada' });
  const fix = (text: string) =>
    fixWords(project, { ...at, text }, { ...parts, pages, wordsOf: async () => words }, signal);
  const made = await fix('five six seven eight');
  if ('answer' in made) throw new Error(made.answer);
  expect(Math.abs(made.duration - (at.end - at.start))).toBeLessThan(0.12);
  // Nine words don't fit the time of four, so this is refused.
  expect(await fix('one two three four five six seven eight nine')).toMatchObject({
    answer: expect.stringContaining('Say it shorter'),
  });
  const clones = async () => (await making.spent()).filter((item) => item === '/v3/models/audio/voices').length;
  // Both fixes shared one clone.
  expect(await clones()).toBe(1);
  const fixed = async () => (await readdir(join(project, 'assets'))).filter((name) => name.endsWith('.mp3'));
  // `slice(7)` cuts off `assets/`. The refused fix has left no file behind.
  expect(await fixed()).toEqual([made.audio.slice(7)]);

  // The voice was deleted at the service, which holds no more of them.
  const refuse = (path: string, status: number, message: string) =>
    making.tell('orders', { path, how: 'refuse', times: 1, status, body: { error: { message } } });
  // Both refusals hold for one request each, so the fix can only succeed by making a new clone and
  // trying that again after the limit.
  await refuse('/v3/voices/speech', 404, 'Voice not found');
  await refuse('/v3/models/audio/voices', 400, 'You have reached your voice limit.');
  expect(await fix('two four six eight')).toMatchObject({ audio: expect.stringMatching(/^assets/) });
  expect(await clones()).toBe(2);
  const own = await pages.read('private');
  // Two clones were paid for, but only one is listed now.
  expect('voices' in own && own.voices.map(({ name }) => name)).toEqual(['Vantora fix: talk.wav 1']);
  expect(await fixed()).toHaveLength(2);
});
