import type { VersionPiece } from '@vantora/studio-contracts/podcast/versions.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Seconds of work: to begin with, and for each second of the episode. These four are made in one pass. */
const together: Partial<Record<VersionPiece, [number, number]>> = {
  cap: [4, 0.002],
  fill: [8, 0.01],
  cut: [10, 0.03],
  sound: [5, 0.08],
};
const alone: Partial<Record<VersionPiece, [number, number]>> = { grade: [25, 0], names: [5, 0], notes: [20, 0.005] };
/** Each asks somebody or something first. */
const leastAlone = 10;

/** How long the pieces take that a version still lacks. */
export function rebuildSeconds(pieces: Iterable<VersionPiece>, episode: Seconds): Seconds {
  let seconds = 0;
  for (const piece of new Set(pieces)) {
    const [begin, each] = together[piece] ?? alone[piece] ?? [0, 0];
    const own = begin + each * episode;
    seconds += piece === 'names' || piece === 'notes' ? Math.max(leastAlone, own) : own;
  }
  return Math.round(seconds);
}
