/*
 * Walks a project folder depth first and sorts what it finds into files to sync, problems, entries
 * left out and paths that wait. Folders are entered from within the walk, so a failure below the
 * root becomes a problem at its own path while the rest goes on. Only a failure to read the root
 * itself, or one without an error code, reaches the caller.
 */
import type { CaptureProblem } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { byName, spelled } from '@vantora/studio-server/files/projectFiles.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { lstatSync, readdirSync, type Dirent, type Stats } from 'node:fs';
import { join } from 'node:path';
import { checkSyncedPath, PathPolicyError, staysHere } from '../paths/pathPolicy.ts';
import { readEntry } from './entryReader.ts';

export interface CapturedFile {
  path: ProjectPath;
  /** Where its content lies: elsewhere in the project for a link. */
  real: string;
  size: number;
  stat: Stats;
}

export interface LeftOut {
  path: ProjectPath;
  why: 'render-output' | 'broken' | 'folder' | 'special-file' | 'private-link';
}

interface Walked {
  files: CapturedFile[];
  problems: CaptureProblem[];
  leftOut: LeftOut[];
  waiting: ProjectPath[];
}

/** A file that has gone since its folder was read is being replaced, perhaps: the next look tells. */
const problemOf = (failure: unknown): CaptureProblem['problem'] =>
  ['ENOENT', 'ENOTDIR'].includes(codeOf(failure) ?? '') ? 'changed' : 'unreadable';

export function walkFolder(root: Folder, isOutput: (path: ProjectPath) => boolean): Walked {
  const walked: Walked = { files: [], problems: [], leftOut: [], waiting: [] };

  function add(path: ProjectPath, real: string, stat: Stats) {
    try {
      checkSyncedPath(path);
      walked.files.push({ path, real, size: stat.size, stat });
    } catch (failure) {
      // Only a refused path becomes an invalid name. Other failures go up to the catch in visit,
      // which sorts them by their error code.
      if (!(failure instanceof PathPolicyError)) throw failure;
      const { code, character } = failure;
      walked.problems.push({ path, problem: 'invalid-name', code, ...(character !== undefined && { character }) });
    }
  }

  function take(path: ProjectPath, entry: Dirent) {
    if (entry.isDirectory()) return visit(path);
    if (entry.isFile()) return add(path, join(root, path), lstatSync(join(root, path)));
    const found = readEntry(root, path);
    if (found.at === 'file') add(path, found.real, found.stat);
    else walked.leftOut.push({ path, why: found.why });
  }

  function visit(folder: ProjectPath) {
    // For a subfolder, a failed read lands in the catch of the folder above and is noted at the
    // subfolder's path.
    for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
      const path = spelled(folder ? `${folder}/${entry.name}` : entry.name);
      // The order counts: a temporary name waits even inside the output, and a folder caught by
      // either of the first two cases is not entered.
      if (isTemporaryName(entry.name)) walked.waiting.push(path);
      else if (isOutput(path)) walked.leftOut.push({ path, why: 'render-output' });
      else if (!staysHere(path, entry.isDirectory()))
        try {
          take(path, entry);
        } catch (failure) {
          if (codeOf(failure) === undefined) throw failure;
          walked.problems.push({ path, problem: problemOf(failure) });
        }
    }
  }

  visit('');
  // Sorted once at the end, so the result does not depend on the order in which the file system
  // lists entries.
  walked.files.sort((a, b) => byName(a.path, b.path));
  return walked;
}
