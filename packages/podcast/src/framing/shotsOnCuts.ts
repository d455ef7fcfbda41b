import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { lengthOf, mergeShots, type PlannedShot } from './shots.ts';

/** So far a change of camera moves to fall on a cut. */
const reach: Seconds = 0.45;

/**
 * Where something was cut out, the picture jumps: a change of camera close by is made right there, and hides it. Microphones
 * hear a voice a little before or after the cut, and in between the wrong person would flicker up.
 */
export function shotsOnCuts(shots: readonly PlannedShot[], keep: readonly RecordingSpan[]): PlannedShot[] {
  const cuts: Seconds[] = [];
  for (const span of keep.slice(0, -1)) cuts.push((cuts.at(-1) ?? 0) + lengthOf(span));
  let next = 0;
  const starts = shots.map(({ start }, at) => {
    if (at === 0) return start;
    while (next < cuts.length && cuts[next]! < start - reach) next += 1;
    const near = cuts.slice(next, next + 4).toSorted((a, b) => Math.abs(a - start) - Math.abs(b - start))[0];
    return near !== undefined && Math.abs(near - start) <= reach ? near : start;
  });
  return mergeShots(shots.map((shot, at) => ({ ...shot, start: starts[at]!, end: starts[at + 1] ?? shot.end })));
}
