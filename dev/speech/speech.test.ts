/*
 * Speaks words into a sound or film file, listens to it, and compares both lists, so `speak` and
 * `hear` are tested against each other through real encoding.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { hear } from './hear.ts';
import { speak, spelled } from './speak.ts';

test.each(['talk.wav', 'talk.mp4', 'talk.ogg'])('what is spoken into %s is heard', async (name) => {
  const folder = await mkdtemp(join(tmpdir(), 'vna-speech-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const said = await speak(join(folder, name), '1-20 _1.5 ^21-40 _0.4 7 7 90 ^90');
  const heard = await hear(join(folder, name));
  const names = (list: typeof said) => list.map(({ word, speaker }) => `${spelled(word)} ${speaker}`);
  expect(names(heard)).toEqual(names(said));
  // Starts and ends may be off by less than 30 ms. The words are compared first, so `said[at]` is
  // the same word.
  const off = heard.flatMap(({ start, end }, at) => [start - said[at]!.start, end - said[at]!.end]);
  expect(Math.max(...off.map(Math.abs))).toBeLessThan(0.03);
});
