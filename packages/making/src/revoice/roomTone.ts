import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { heardIn } from './ground.ts';

const rate = 48_000;
const ears = 2;
/** Frames in which one stretch gives way to the next, and by which it may begin later to fit. */
const fade = 0.03 * rate;
const play = 0.025 * rate;
/** Frames that are passed over where waves are compared. */
const stride = 4;
const longest: Seconds = 12;

/**
 * What a room sounds like while nobody speaks in it, as a recording without an end: its last moment goes over into its
 * first. Answers raw samples, 32-bit floats of both ears at 48 kHz.
 */
export async function roomTone(file: string, pauses: readonly Span[], signal: AbortSignal): Promise<Float32Array> {
  const parts: Float32Array[] = [];
  let seconds = 0;
  for (const { end, start } of pauses.toSorted((one, other) => other.end - other.start - (one.end - one.start))) {
    if (seconds >= longest) break;
    const { output } = await runFfmpeg(
      [
        ...[...fileInput(file), '-af', heardIn([{ start, end: Math.min(end, start + longest) }])],
        ...['-ac', String(ears), '-ar', String(rate), '-f', 'f32le', 'pipe:1'],
      ],
      { signal },
    );
    parts.push(new Float32Array(new Uint8Array(output).buffer, 0, output.length >> 2));
    seconds += end - start;
  }
  return endless(parts.reduce(goOver));
}

/** Where in `sound`, from `from` on, its waves run as those of `like`; and how alike they are, from -1 to 1. */
function fitting(sound: Float32Array, from: number, like: Float32Array): { at: number; alike: number } {
  let best = { at: from, alike: -1 };
  for (let at = from; at < from + play * ears && at + like.length <= sound.length; at += stride * ears) {
    let [product, own, other] = [0, 1e-12, 1e-12];
    for (let sample = 0; sample < like.length; sample += stride * ears) {
      const [one, two] = [sound[at + sample]!, like[sample]!];
      product += one * two;
      own += one * one;
      other += two * two;
    }
    const alike = product / Math.sqrt(own * other);
    if (alike > best.alike) best = { at, alike };
  }
  return best;
}

/** Writes into `target` how `before` gives way to `after`, as loud as both. */
function crossfade(target: Float32Array, before: Float32Array, after: Float32Array, alike: number): void {
  for (let at = 0; at < before.length; at++) {
    const share = at / before.length;
    const loud = Math.sqrt((1 - share) ** 2 + share ** 2 + 2 * Math.max(0, alike) * share * (1 - share));
    target[at] = ((1 - share) * before[at]! + share * after[at]!) / loud;
  }
}

function goOver(before: Float32Array, after: Float32Array): Float32Array {
  const seam = before.length - fade * ears;
  const { alike, at } = fitting(after, 0, before.subarray(seam));
  const rest = after.subarray(at + fade * ears);
  const whole = new Float32Array(before.length + rest.length);
  whole.set(before);
  crossfade(whole.subarray(seam, before.length), before.subarray(seam), after.subarray(at, at + fade * ears), alike);
  whole.set(rest, before.length);
  return whole;
}

/** The end becomes the beginning, which is left out at the start. */
function endless(sound: Float32Array): Float32Array {
  const head = sound.slice(0, fade * ears);
  const { alike, at } = fitting(sound, sound.length - (fade + play) * ears, head);
  const round = sound.slice(fade * ears, at + fade * ears);
  const seam = at - fade * ears;
  crossfade(round.subarray(seam), sound.slice(at, at + fade * ears), head, alike);
  return round;
}
