/*
 * Checks levelSound against real ffmpeg runs, over tones that are too loud, quiet, uneven, silent
 * or very short. Each row synthesises a mix, meters it, has it levelled, and meters the result
 * with the same filter. The first reading goes into levelSound as `heard`, so measuring must come
 * before levelling.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { METER, readLoudness, USUAL_LUFS } from '@vantora/studio-server/media/loudness.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { levelSound } from './levelSound.ts';

test.each([
  { what: 'Too loud, and above what files can hold', sound: '1.6*sin(2*PI*440*t)', lufs: USUAL_LUFS },
  { what: 'Quiet', sound: '0.02*sin(2*PI*440*t)', lufs: USUAL_LUFS },
  {
    what: 'Quiet with loud beats',
    sound: '0.03*sin(2*PI*300*t)+0.6*sin(2*PI*900*t)*lt(mod(t,1),0.02)',
    lufs: USUAL_LUFS,
  },
  { what: 'Silent', sound: '0', lufs: -70 },
  { what: 'Too short to be measured', sound: '0.5*sin(2*PI*440*t)', seconds: 0.2, lufs: -70 },
])('$what: a film is as loud as others, and nothing is distorted', async ({ sound, lufs, seconds = 5 }) => {
  const place = await mkdtemp(join(tmpdir(), 'vantora-loud-'));
  const [mix, output] = [join(place, 'mix.wav'), join(place, 'film.wav')];
  // The meter goes in after the first four arguments, so a caller's input must take up exactly
  // four.
  const measure = async (args: string[]) =>
    readLoudness((await runFfmpeg([...args.slice(0, 4), '-af', METER, '-loglevel', 'info', ...args.slice(4)])).log);
  try {
    const source = ['-f', 'lavfi', '-i', `aevalsrc='${sound}|${sound}':s=48000:d=${seconds}`];
    // Floating point keeps peaks of 1.6, which whole-number samples would clip before levelSound
    // sees them.
    const heard = await measure([...source, '-c:a', 'pcm_f32le', mix]);
    const lowered = await levelSound(mix, output, { seconds, heard, signal: new AbortController().signal });
    const after = await measure(['-f', 'wav', '-i', output, '-f', 'null', '-']);
    expect(Math.abs(after.integratedLufs - lufs)).toBeLessThanOrEqual(0.5);
    expect(after.truePeakDbfs).toBeLessThanOrEqual(-0.9);
    // For the last two rows both readings are near -70, and the answer is 0.
    expect(lowered).toBeCloseTo(heard.integratedLufs - after.integratedLufs, 1);
  } finally {
    await rm(place, { recursive: true });
  }
});
