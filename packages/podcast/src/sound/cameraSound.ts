/*
 * Tells how loud each camera clip is, in steps of `hop` that lie at whole multiples of it on the
 * recording's clock. Files are first measured in fine steps, each file once however many clips use
 * it, and the clips then take their averages from these values. A file that can't be measured
 * gives no values, and clips without a single full step are left out of the result.
 */
import type { RecordingSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { SessionAnalysis, SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { mixEnergies } from '@vantora/words/sound/energies.ts';
import { decibels } from './micLevels.ts';

/** What one clip of a camera has heard, on the grid of the microphones' levels. */
export interface CameraSound {
  camera: string;
  start: RecordingSeconds;
  hop: Seconds;
  /** In decibels. */
  levels: number[];
}

const fineHop: Seconds = 0.02;
/**
 * With the fine step of 0.02 seconds this makes 320 samples to a value.
 */
const sampleRate = 16_000;
/** The energy of silence. */
const faintest = -20.7;

interface Asked {
  analysis: SessionAnalysis;
  pathOf: (rel: SessionPath) => string;
  hop: Seconds;
  signal?: AbortSignal;
}

/** The camera that is close to somebody hears them better than the others do. */
export async function cameraSound({ analysis, hop, pathOf, signal }: Asked): Promise<CameraSound[]> {
  const measured = new Map<SessionPath, Promise<Float32Array | undefined>>();
  const { clips } = analysis.session;
  for (const { rel } of clips) {
    if (measured.has(rel)) continue;
    const energies = mixEnergies([pathOf(rel)], [sampleRate * fineHop], { sr: sampleRate, signal });
    measured.set(
      rel,
      energies.then(
        ({ energies: [levels] }) => levels,
        () => undefined,
      ),
    );
    // Waiting inside the loop keeps it to one file at a time. The handler above turns a stop into
    // undefined as well, so the signal has to be asked afterwards, or a stop would look like files
    // without sound.
    await measured.get(rel);
    signal?.throwIfAborted();
  }
  const sounds = clips.map(async ({ camera, duration, mediaStart, rel, start }): Promise<CameraSound> => {
    const fine = (await measured.get(rel)) ?? new Float32Array();
    // Where the file's own zero lies on the recording's clock: a clip that starts at 100 with
    // media from 20 on has its origin at 80.
    const origin = start - mediaStart;
    // The first step that begins within the clip: 100.05 with a hop of 0.1 gives frame 1001.
    // Rounding to six places first keeps a quotient like 3.0000000000000004 from becoming 4.
    const first = Math.ceil(Math.round((start / hop) * 1e6) / 1e6);
    const end = Math.min(start + duration, origin + fine.length * fineHop);
    const levels: number[] = [];
    // Only steps that fit in whole are told; the small tolerance saves the last one from rounding
    // errors.
    for (let frame = first; (frame + 1) * hop <= end + 1e-9; frame++)
      levels.push(decibels(meanOver(fine, frame * hop - origin, hop)));
    return { camera, start: first * hop, hop, levels };
  });
  return (await Promise.all(sounds)).filter(({ levels }) => levels.length > 0);
}

/**
 * The values are logarithms, so they are turned back into energies before averaging. A hop of 0.1
 * takes five of them. Places outside the file count as silence, and 1e-9 keeps the logarithm
 * finite.
 */
function meanOver(fine: Float32Array, from: Seconds, hop: Seconds): number {
  const [first, last] = [Math.round(from / fineHop), Math.max(1, Math.round(hop / fineHop))];
  let sum = 0;
  for (let at = first; at < first + last; at++) sum += Math.exp(fine[at] ?? faintest);
  return Math.log(sum / last + 1e-9);
}
