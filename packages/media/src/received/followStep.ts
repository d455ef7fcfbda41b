import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { posix } from 'node:path';

export interface Received {
  /** Files, or folders with all that is in them. */
  files: Set<ProjectPath>;
  /** Every content that such a file has had: with it, an undo or a copy brings back what was received. */
  hashes: Set<string>;
}

const isAtOrUnder = (path: ProjectPath, folder: ProjectPath) => `${path}/`.startsWith(`${folder}/`);

export function isListed(files: ReadonlySet<ProjectPath>, path: ProjectPath): boolean {
  for (let at = path; at !== '.' && at !== '/'; at = posix.dirname(at)) if (files.has(at)) return true;
  return false;
}

/** What stood at `to` is replaced; what stood at `from` lies there now. */
export function followMove({ files }: Received, from: ProjectPath, to: ProjectPath): void {
  const moved = [...files].filter((path) => isAtOrUnder(path, from));
  const isInListedFolder = isListed(files, from);
  for (const path of files) if (isAtOrUnder(path, to) || isAtOrUnder(path, from)) files.delete(path);
  for (const path of moved) files.add(to + path.slice(from.length));
  if (isInListedFolder && !moved.length) files.add(to);
}

/**
 * A file is the person's own once they have written it anew. What agents and other programs make of a received file may
 * still hold what its sender put there.
 */
export function followStep({ files, hashes }: Received, step: HistoryStep): void {
  const goesBack = step.undoes !== undefined || step.restoredTo !== undefined;
  const wasListed = new Set(step.files.map(({ path }) => path).filter((path) => isListed(files, path)));
  for (const { path, before } of step.files) if (before !== null && wasListed.has(path)) hashes.add(before);
  // A rename also rewrites the pages that name the file.
  const isRename = [step.files.some(({ after }) => after === null), step.files.some(({ before }) => before === null)];
  const isOwnWork = step.who.kind === 'person' && !isRename.every(Boolean);

  for (const { path, after } of step.files) {
    const stays = after !== null && wasListed.has(path) && !goesBack && !isOwnWork;
    if (stays) hashes.add(after);
    if (after !== null && hashes.has(after)) files.add(path);
    else files.delete(path);
  }
}
