/*
 * Cuts out of a piece the stretches in which its face is missing for longer than one look, and
 * returns what is left, each part with its own place in the file. Looks without the face grow into
 * absences in file seconds, which are then moved to the episode's clock and widened to the nearest
 * boundaries. Samples and boundaries must both come in ascending order.
 */
import type { EpisodeSeconds, FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { followedFace } from './cameraPerson.ts';
import { type FaceSample, lookEvery } from './seenFaces.ts';
import { hair } from './shots.ts';

interface Stretch {
  start: EpisodeSeconds;
  duration: Seconds;
  mediaStart: FileSeconds;
}

/** One look may miss a face that is there. */
const shortestAbsence: Seconds = 1.5 * lookEvery;
const shortestKept: Seconds = 1;

/** The parts of a piece in which the face is seen. They begin and end between words, `boundaries` of the episode. */
export function faceStretches<Piece extends Stretch>(
  piece: Piece,
  samples: readonly FaceSample[],
  person: readonly number[] | undefined,
  boundaries: readonly EpisodeSeconds[],
): Piece[] {
  const absences: { start: FileSeconds; end: FileSeconds }[] = [];
  for (const { faces, t } of samples) {
    if (followedFace(faces, person)) continue;
    const last = absences.at(-1);
    // Looks at 10 and 12 without the face join into 10 to 14: 4 seconds, more than the 3 of
    // shortestAbsence. A single miss spans 2 and is ignored.
    if (last && t <= last.end + hair) last.end = t + lookEvery;
    else absences.push({ start: t, end: t + lookEvery });
  }
  const end = piece.start + piece.duration;
  const inEpisode = (at: FileSeconds) => piece.start + at - piece.mediaStart;
  const parts: Piece[] = [];
  const keep = (from: EpisodeSeconds, to: EpisodeSeconds) => {
    const isWhole = from === piece.start && to === end;
    // A piece without absences goes back as the same object, even if it is shorter than
    // shortestKept.
    if (isWhole) parts.push(piece);
    else if (to - from >= shortestKept)
      parts.push({ ...piece, start: from, duration: to - from, mediaStart: piece.mediaStart + from - piece.start });
  };
  let from = piece.start;
  for (const absence of absences.filter((one) => one.end - one.start > shortestAbsence)) {
    const [gone, back] = [inEpisode(absence.start), inEpisode(absence.end)];
    keep(from, Math.max(piece.start, boundaries.findLast((at) => at <= gone + hair) ?? piece.start));
    // Where no boundary follows, the rest of the piece is dropped.
    from = Math.min(end, boundaries.find((at) => at >= back - hair) ?? end);
  }
  keep(from, end);
  return parts;
}
