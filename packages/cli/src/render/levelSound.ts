import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { type Loudness, METER, readLoudness, USUAL_LUFS } from '@vantora/studio-server/media/loudness.ts';
import { limiter } from './soundGraph.ts';

/** Nobody hears less of a difference. */
const TOLERANCE_LU = 0.5;
/** Encoders and loudspeakers need a little room above the loudest sample. */
const CEILING_DB = -1;
/** The limiter sees samples alone; the sound between them may go higher. */
const LIMIT_DB = CEILING_DB - 0.5;
/** Below it there is only noise, which nobody wants to hear louder. */
const QUIETEST_LUFS = -45;
/** Peaks that are pressed down by more sound distorted. */
const MOST_PRESSED_DB = 20;
const MOST_PASSES = 4;

/**
 * Writes a mix as loud as films on the web are heard. What is loud enough, or all but silent, keeps its level. Answers by how
 * many decibels the sound has become quieter; less than nothing where it became louder.
 */
export async function levelSound(
  mix: string,
  output: string,
  { seconds, heard, signal }: { seconds: number; heard: Loudness; signal: AbortSignal },
): Promise<number> {
  const { integratedLufs: before, truePeakDbfs: peak } = heard;
  const isRight = Math.abs(USUAL_LUFS - before) <= TOLERANCE_LU && peak <= CEILING_DB;
  const levels = before > QUIETEST_LUFS && !isRight;
  const mostGain = CEILING_DB - peak + MOST_PRESSED_DB;
  let gain = levels ? Math.min(USUAL_LUFS - before, mostGain) : 0;
  for (let pass = 1; ; pass += 1) {
    const presses = peak + gain > CEILING_DB;
    const filters = [`volume=${gain.toFixed(3)}dB`, ...(presses ? [limiter(seconds, LIMIT_DB)] : []), METER].join();
    const args = [...fileInput(mix), '-af', filters, '-loglevel', 'info', '-c:a', 'pcm_s16le', '-rf64', 'auto', output];
    const { log } = await runFfmpeg(args, { signal });
    const { integratedLufs: after } = readLoudness(log);
    // What the limiter takes away is given back before it.
    const next = Math.min(gain + USUAL_LUFS - after, mostGain);
    if (!levels || pass === MOST_PASSES || Math.abs(next - gain) <= TOLERANCE_LU / 2)
      return levels ? before - after : 0;
    gain = next;
  }
}
