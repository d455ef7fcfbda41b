import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';

/** What a person has made of the beats that were found in a recording. Seconds of the recording. */
export interface BeatEdits {
  added: readonly Seconds[];
  removed: readonly Seconds[];
}

/** Two times this near are the same beat. */
const TOLERANCE: Seconds = 0.02;
const isAt = (time: Seconds) => (beat: Seconds) => Math.abs(beat - time) <= TOLERANCE;

const times = z.array(z.number()).max(5000).catch([]);
const written = z.object({ added: times, removed: times });

export function readBeatEdits(text: string | null | undefined): BeatEdits {
  try {
    return written.parse(JSON.parse(text ?? '{}'));
  } catch {
    return { added: [], removed: [] };
  }
}

/** Null: nothing to write down. */
export const writeBeatEdits = ({ added, removed }: BeatEdits): string | null =>
  added.length + removed.length > 0 ? JSON.stringify({ added, removed }) : null;

/** The beats as the person wants them. */
export function editedBeats(found: readonly Seconds[], { added, removed }: BeatEdits): Seconds[] {
  const kept = found.filter((beat) => !removed.some(isAt(beat)));
  return [...kept, ...added.filter((beat) => !kept.some(isAt(beat)))].sort((one, other) => one - other);
}

/** The same record where there is no beat at that time. */
export function removeBeatAt(edits: BeatEdits, found: readonly Seconds[], time: Seconds): BeatEdits {
  const { added, removed } = edits;
  if (added.some(isAt(time))) return { removed, added: added.filter((beat) => !isAt(time)(beat)) };
  const beat = found.find(isAt(time));
  return beat === undefined || removed.some(isAt(beat)) ? edits : { added, removed: [...removed, beat] };
}

export function addBeatAt(edits: BeatEdits, found: readonly Seconds[], time: Seconds): BeatEdits {
  if (editedBeats(found, edits).some(isAt(time))) return edits;
  const removed = edits.removed.filter((beat) => !isAt(time)(beat));
  // A beat that was taken away comes back as it was found.
  if (removed.length < edits.removed.length) return { ...edits, removed };
  return { removed, added: [...edits.added, Math.round(time * 1000) / 1000].sort((one, other) => one - other) };
}
