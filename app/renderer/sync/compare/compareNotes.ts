/*
 * Writes the notes behind the two heads of the compare page: the sender's message with the count
 * of other kept versions, and the key to the file lists. Both read `copies`, and leave out what it
 * cannot tell yet.
 */
import type { VersionSender } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { SnapshotSummary } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { counted } from '../syncWords.ts';
import type { CompareCopies } from './useCompareCopies.ts';

/** What the sender of the other version wrote beside it, and what else the cloud keeps. */
export function notesOfTheirs(other: SnapshotSummary | null, sender: VersionSender, copies: CompareCopies): string {
  const whose = sender.at === 'you' ? 'Your note' : 'Their note';
  // Versions with the role saved-here are not counted. Before the copies are ready the count is 0,
  // which drops the sentence.
  const others = copies.at === 'ready' ? copies.conflicts.filter(({ role }) => role !== 'saved-here').length : 0;
  return [
    other?.summary && `${whose}: “${other.summary}”`,
    others > 0 &&
      `Zentrik also keeps ${counted(others, 'other saved version')} from while they differed; Zibbo reads ${others === 1 ? 'it' : 'them'} too.`,
  ]
    .filter(Boolean)
    .join('\n');
}

/** How to read the lists of files. */
export function notesOfFiles(copies: CompareCopies): string {
  // Copies that are not ready, or have no diff, count as 0, so only the key to the signs is given.
  const unchecked = (copies.at === 'ready' && copies.diff?.unchecked) || 0;
  const signs = 'M is a file each version has differently; A is a file only that version has.';
  if (unchecked === 0) return signs;
  return `${signs} ${counted(unchecked, 'file')} in both, mostly media, ${unchecked === 1 ? 'was' : 'were'} compared by name only.`;
}
