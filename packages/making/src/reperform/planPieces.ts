import { findJumps } from '@vantora/footage/evidence/findJumps.ts';
import { mostOffset } from './headTrack.ts';
import { framesIn, type PieceCut, type Stretch } from './planFrames.ts';
import { type Signature, seamFrames } from './seamPlan.ts';
import { takeSeconds } from './leakTest.ts';

/** A take may be late, and still must reach to the end of its piece. */
const longestPiece = framesIn(takeSeconds) - mostOffset;
/** Room to look for the best seam. */
const overlap = 4 * seamFrames;

/** The source's own cuts. */
export function findShots(pictures: Signature): Stretch[] {
  const cuts = findJumps({ width: 1, height: 1, pictures }).flatMap(({ frames, type }) =>
    type === 'flicker' ? [] : [frames[0]],
  );
  return [0, ...cuts].map((start, at) => ({ start, end: cuts[at] ?? pictures.length }));
}

/** What takes are made for: a shot that is longer than a take is several, which overlap. */
export function planPieces(shots: readonly Stretch[]): PieceCut[] {
  return shots.flatMap(({ end, start }, shot) => {
    const length = end - start;
    const count = Math.max(1, Math.ceil((length - overlap) / (longestPiece - overlap)));
    const use = Math.min(length, Math.ceil((length + (count - 1) * overlap) / count));
    return Array.from({ length: count }, (_, at) => {
      const from = start + (count > 1 ? Math.round((at * (length - use)) / (count - 1)) : 0);
      return { name: `P${shot}${String.fromCodePoint(97 + at)}`, shot, start: from, end: from + use, use };
    });
  });
}
