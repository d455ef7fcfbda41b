import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { hear } from '../../../../dev/speech/hear.ts';
import { speak, type ToneWord } from '../../../../dev/speech/speak.ts';
import { openMaking } from '../making.testkit.ts';
import { revoice } from './revoice.ts';
import { speakersOf } from './speakers.ts';

let making: Awaited<ReturnType<typeof openMaking>>;
beforeEach(async () => void (making = await openMaking()));
afterEach(() => making.close());

const wordsOf = (tones: readonly ToneWord[]): TranscriptWord[] =>
  tones.map(({ end, speaker, start, word }) => ({ id: `w${word}`, text: `${word}`, start, end, seat: speaker }));
const { signal } = new AbortController();
const parts = () => ({ ...making.parts, payer: making.parts.payer(), keepWords: async () => null });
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
  const off = heard.map(({ start }, at) => Math.abs(start - words[at]!.start));
  expect(Math.max(...off)).toBeLessThan(0.06);
  expect(told(await say())).toBe('^1 ^2 ^3 ^4 5 6 7 8 ^9');
  expect(await making.spent()).toEqual(['/v3/models/audio/sts']);
  // What a clip plays of it.
  expect(told(await say(undefined, { start: 2.5, end: 4.2 }))).toBe('5 6 7 8');
});

test('what lies under the words would be lost, so nothing is made or paid', async () => {
  const talk = join(making.project, 'assets/talk.wav');
  const words = wordsOf(await speak(talk, '1-9'));
  const mix = ['-filter_complex', 'sine=f=90:d=4,volume=0.5[hum];[0:a][hum]amix=inputs=2:normalize=0'];
  await runFfmpeg(['-i', talk, ...mix, join(making.project, 'assets/street.wav')]);
  const wish = { recording: 'assets/street.wav', voice_id: 'mine', words };
  expect(await revoice(making.project, wish, parts(), signal)).toMatchObject({
    answer: expect.stringContaining('Nothing was charged'),
  });
  expect(await making.spent()).toEqual([]);
});

test('speakers are told by what they say longest, and never share a moment', () => {
  const word = (text: string, start: number, end: number, speaker: string) => ({ id: text, text, start, end, speaker });
  const speakers = speakersOf(
    [word('Hi', 0, 0.3, 'a'), word('No', 0.4, 1, 'b'), word('never', 1.1, 2, 'b'), word('late', 200, 201, 'c')],
    180,
  );
  expect(speakers.map(({ says, speaker, turns }) => [speaker, says, turns])).toEqual([
    ['b', 'No never', [{ start: 0.35, end: 2.15 }]],
    ['a', 'Hi', [{ start: 0, end: 0.35 }]],
  ]);
});
