/*
 * Checks the change of voice from a recording's words to the sound that comes out, with made-up
 * talk in which the words are numbers. `speak` writes the talk, `wordsOf` turns its tones into
 * transcript words, `revoice` or `speakAnew` works on it, and `hear` reads the result back for
 * `told` to print. `making.spent()` then shows which calls were paid for. The last test needs no
 * sound and calls `speakersOf` alone.
 */
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { mixOf } from '@vantora/ffmpeg/mixOf.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { hear } from '../../../../dev/speech/hear.ts';
import { speak, type ToneWord } from '../../../../dev/speech/speak.ts';
import { mixEnergies } from '@vantora/words/sound/energies.ts';
import { openMaking } from '../making.testkit.ts';
import { hearSpeakers, revoice } from './revoice.ts';
import { speakAnew } from './speakAnew.ts';
import { speakersOf } from './speakers.ts';

let making: Awaited<ReturnType<typeof openMaking>>;
beforeEach(async () => void (making = await openMaking({ newest: true })));
afterEach(() => making.close());

const wordsOf = (tones: readonly ToneWord[]): TranscriptWord[] =>
  tones.map(({ end, speaker, start, word }) => ({ id: `w${word}`, text: `${word}`, start, end, seat: speaker }));
const { signal } = new AbortController();
const parts = () => ({ ...making.parts, payer: making.parts.payer(), keepWords: async () => null });
/**
 * A caret marks a word whose speaker is truthy: 4 by the first voice and 5 by the second print as
 * `4 ^5`.
 */
const told = (tones: readonly ToneWord[]) => tones.map(({ speaker, word }) => `${speaker ? '^' : ''}${word}`).join(' ');

test('one of two speakers gets another voice, paid once for both; the other is heard as before', async () => {
  const recording = 'assets/talk.mp4';
  // The service gives the first voice the second one's pitch, and the other way round.
  const words = wordsOf(await speak(join(making.project, recording), '1-4 _1 ^5-8 _1 9'));
  const say = async (speakers?: string[], played?: { start: number; end: number }) => {
    const wish = { recording, voice_id: 'mine', words, speakers, played };
    const made = await revoice(making.project, wish, parts(), signal);
    if ('answer' in made) throw new Error(made.answer);
    return hear(join(making.project, made.path));
  };
  const heard = await say(['0']);
  expect(told(heard)).toBe('^1 ^2 ^3 ^4 ^5 ^6 ^7 ^8 ^9');
  // Words are paired by their place in the list, which holds only because the line above has
  // proved that all nine came back in order.
  const off = heard.map(({ start }, at) => Math.abs(start - words[at]!.start));
  expect(Math.max(...off)).toBeLessThan(0.06);
  expect(told(await say())).toBe('^1 ^2 ^3 ^4 5 6 7 8 ^9');
  // This has to stand before the call with `played`: another start and length make another key,
  // and so another order. The two calls above differ only in speakers, which the key leaves out.
  expect(await making.spent()).toEqual(['/v3/models/audio/sts']);
  // What a clip plays of it.
  expect(told(await say(undefined, { start: 2.5, end: 4.2 }))).toBe('5 6 7 8');
});

test('what was just said is spoken with another voice, and paid once', async () => {
  await speak(join(making.project, 'said.wav'), '1-4');
  const said = { voice_id: 'mine', bytes: await readFile(join(making.project, 'said.wav')) };
  // The awaits in the list run one after the other, so the second call starts when the first
  // already has its result.
  const [made] = [
    await speakAnew(making.project, said, parts(), signal),
    await speakAnew(making.project, said, parts(), signal),
  ];
  if ('answer' in made) throw new Error(made.answer);
  expect(told(await hear(join(making.project, made.path)))).toBe('^1 ^2 ^3 ^4');
  expect(await making.spent()).toEqual(['/v3/models/audio/sts']);
  const noise = { voice_id: 'mine', bytes: Buffer.from('no sound') };
  expect(await speakAnew(making.project, noise, parts(), signal)).toMatchObject({
    answer: expect.stringContaining('Record again'),
  });
});

/** A talk with pauses, and `ground` mixed under it, as an expression of `t`. */
async function talkOver(ground: string) {
  const recording = 'assets/talk.wav';
  const talk = join(making.project, 'assets/alone.wav');
  const words = wordsOf(await speak(talk, '1-4 _1.5 5-9 _1'));
  const mix = ['-filter_complex', `aevalsrc='${ground}':d=7[under];[0:a][under]${mixOf(2)}`];
  await runFfmpeg(['-i', talk, ...mix, join(making.project, recording)]);
  return { recording, voice_id: 'mine', words };
}

test('music under the words would be lost: that is told before anybody chooses a voice, and nothing is paid', async () => {
  // The pitch steps every 0.2 seconds through 260, 350, 440 and 530 hertz: at t = 0.5, floor(2.5)
  // is 2, which gives 440.
  const wish = await talkOver('0.1*sin(2*PI*t*(260+90*mod(floor(t*5),4)))');
  // `revoice` adds to this sentence that nothing was charged, so one matcher on a part of it
  // serves both calls.
  const refused = expect.stringContaining('There is music under these words');
  expect(await hearSpeakers(making.project, wish.recording, wish.words, signal)).toEqual({ refused });
  expect(await revoice(making.project, wish, parts(), signal)).toMatchObject({ answer: refused });
  expect(await making.spent()).toEqual([]);
});

test.each([
  { why: 'a hum', ground: '0.05*sin(2*PI*100*t)' },
  { why: 'a street', ground: '0.2*(random(0)-0.5)' },
])('$why goes on under the new words as in the pauses', async ({ ground }) => {
  const wish = await talkOver(ground);
  expect(await hearSpeakers(making.project, wish.recording, wish.words, signal)).toMatchObject({
    speakers: [{ speaker: '0' }],
  });
  const made = await revoice(making.project, wish, parts(), signal);
  if ('answer' in made) throw new Error(made.answer);
  expect(told(await hear(join(making.project, made.path)))).toBe('^1 ^2 ^3 ^4 ^5 ^6 ^7 ^8 ^9');
  // Between the words of one turn the room is heard alone, as loud as in a pause.
  const { energies } = await mixEnergies([join(making.project, made.path)], [160]);
  // The fifth lowest of 150 values is a moment between words, and one stray low value cannot set
  // it.
  const between = [...energies[0]!.slice(5, 155)].toSorted((one, other) => one - other)[4]!;
  const pause = [...energies[0]!.slice(210, 260)].toSorted((one, other) => one - other)[4]!;
  // The energies are natural logarithms of a power, so 10 / ln 10, about 4.34, makes decibels of
  // them: a difference of 0.69 is 3 dB, or twice the power.
  expect(Math.abs(between - pause) * (10 / Math.LN10)).toBeLessThan(3);
});

test('speakers are told by what they say longest, and never share a moment', () => {
  const word = (text: string, start: number, end: number, speaker: string) => ({ id: text, text, start, end, speaker });
  const speakers = speakersOf(
    [word('Hi', 0, 0.3, 'a'), word('No', 0.4, 1, 'b'), word('never', 1.1, 2, 'b'), word('late', 200, 201, 'c')],
    180,
  );
  // The gap from 0.3 to 0.4 is shared out at 0.35, the last turn runs 0.15 past its word, and
  // "late" is left out because 200 lies beyond the limit of 180.
  expect(speakers.map(({ says, speaker, turns }) => [speaker, says, turns])).toEqual([
    ['b', 'No never', [{ start: 0.35, end: 2.15 }]],
    ['a', 'Hi', [{ start: 0, end: 0.35 }]],
  ]);
});
