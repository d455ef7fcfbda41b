import { type FaceLook, largestOf, type LookAlong } from '@vantora/footage/faces/face.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { planRate } from './planFrames.ts';

/** Plan frames from one look to the next. */
const lookEvery = 4;
export const looksPerSecond = planRate / lookEvery;
/** A take may be behind the source by so many frames. */
export const mostOffset = 4;

/** The middle of a head from the middle of the frame's upper edge, and its height; all in heights of the frame. */
type Head = [x: number, y: number, height: number];
/** One for each look; null where nobody's face is seen. */
export type HeadTrack = (Head | null)[];

const round = (value: number) => Math.round(value * 10_000) / 10_000;

const trackOf = (looks: readonly FaceLook[]): HeadTrack =>
  looks.map(({ faces, size }) => {
    const face = largestOf(faces);
    if (!face) return null;
    const { h, w, x, y } = face;
    return [
      round((x + w / 2 - size.width / 2) / size.height),
      round((y + h / 2) / size.height),
      round(h / size.height),
    ];
  });

export async function readTrack(
  lookAlong: LookAlong,
  file: string,
  { seconds, start }: { start: Seconds; seconds: Seconds },
  signal: AbortSignal,
): Promise<HeadTrack> {
  return trackOf(await lookAlong(file, { start, end: start + seconds, rate: looksPerSecond }, signal));
}

/** How far a take's head moves otherwise than the source's, in heights of a head, and by how many frames the take is late. */
export function driftOf(source: HeadTrack, take: HeadTrack): { drift: number; offset: number } {
  let best = { drift: Infinity, offset: 0 };
  for (let offset = 0; offset <= mostOffset; offset++) {
    const distances = source.flatMap((head, at) =>
      head ? [distance(head, headAt(take, at + offset / lookEvery))] : [],
    );
    const drift = distances.reduce((sum, one) => sum + one, 0) / Math.max(1, distances.length);
    if (drift < best.drift - 1e-9) best = { drift, offset };
  }
  return { ...best, drift: Math.round(best.drift * 1000) / 1000 };
}

function headAt(track: HeadTrack, at: number): Head | null {
  const [before, share] = [track[Math.floor(at)] ?? null, at % 1];
  const after = share ? (track[Math.ceil(at)] ?? before) : before;
  if (!before || !after) return before ?? after;
  return before.map((value, index) => value + (after[index]! - value) * share) as Head;
}

/** A face that is not seen is as far off as a whole head. */
function distance([x, y, height]: Head, other: Head | null): number {
  if (!other) return 1;
  const moved = Math.hypot(other[0] - x, other[1] - y) / height;
  return Math.min(2, moved + Math.abs(Math.log(other[2] / height)));
}
