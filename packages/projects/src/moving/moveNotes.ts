import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessDamaged, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { lstat, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

import { treeStamp } from './copyVerified.ts';
import { isRecord } from '../projectFolder.ts';

/** A folder that is about to lie elsewhere. */
export interface MoveNote {
  /**
   * `move`: it is to stay at `to`. `check`: it is to come back. `remove`: it has been copied, and is to go. `bindings`:
   * not the folder but its bindings lie at `to`, for as long as it is in the list.
   */
  kind: 'move' | 'check' | 'remove' | 'bindings';
  from: string;
  to: string;
  /** What identifies the folder at `to`, once it is there. */
  identity: string;
  /** For `remove`: the copy that takes its place, and how the folder stood when that was made. */
  copy?: { path: string; identity: string; stamp: string };
}

export interface FolderMove {
  from: string;
  to: string;
}

/** Every move of a project's folder is written down before it is made, so that a launch after a crash can end it. */
export function createMoveNotes(file: string) {
  async function known(): Promise<MoveNote[]> {
    const notes = await unlessDamaged(readJsonOr(file, []), []);
    const isNote = (note: unknown) =>
      isRecord(note) && ['kind', 'from', 'to', 'identity'].every((field) => typeof note[field] === 'string');
    return Array.isArray(notes) ? (notes.filter(isNote) as MoveNote[]) : [];
  }

  /** At launch the work goes on without them: the next one knows more. */
  const read = () =>
    known().catch((failure: unknown) => {
      noteError(failure, 'moveNotes');
      return [];
    });

  const replace = ({ kind, from }: MoveNote, by: MoveNote[]) =>
    withFileLock(file, async () => {
      const notes = [...(await known()).filter((note) => note.from !== from || note.kind !== kind), ...by];
      await (notes.length ? writeJson(file, notes) : rm(file, { force: true }));
    });
  const strike = (note: MoveNote) => replace(note, []).catch((failure: unknown) => noteError(failure, 'moveNotes'));
  let tellArrived: (moves: FolderMove[]) => void;
  const arrived = new Promise<FolderMove[]>((settle) => (tellArrived = settle));

  return {
    /** The folders that have arrived in the end though the app was killed; known once this launch has settled them. */
    arrived,
    /** Answers what strikes the note out again. */
    async note(note: MoveNote): Promise<() => Promise<void>> {
      await replace(note, [note]);
      return () => strike(note);
    },

    /** At launch: `end` is given each project whose import, or its undoing, was cut off. */
    async settleBindings(end: (project: string, aside: string) => Promise<void>): Promise<void> {
      for (const note of await read()) {
        if (note.kind !== 'bindings' || !(await lstat(note.from).catch(() => undefined))) continue;
        await end(note.from, note.to).then(
          () => strike(note),
          (failure: unknown) => noteError(failure, 'moveNotes'),
        );
      }
    },

    /** At launch. `record` is told of each folder that has arrived; the answer lists them. */
    async settle(record: (move: FolderMove) => Promise<void>): Promise<FolderMove[]> {
      const moves: FolderMove[] = [];
      const notes = await read();
      // No folder goes before the list knows its copy.
      for (const note of [
        ...notes.filter(({ kind }) => kind === 'move' || kind === 'check'),
        ...notes.filter(({ kind }) => kind === 'remove'),
      ]) {
        const { kind, from, to, identity } = note;
        try {
          if (!(await unlessMissing(lstat(dirname(to))))) continue; // its drive is away: the next launch knows more
          if (await isReplaced(note)) await rename(from, to);
          // Its move was written down as done, but nobody may have heard of it yet.
          if (await isGoneTo(note)) moves.push({ from, to: note.copy!.path });
          const found = await folderIdentity(to);
          // A check's name is its own; some drives number their folders anew each time they are plugged in.
          if (kind === 'check' ? found : isSameFolder(found, identity)) {
            if (kind === 'remove') await rm(to, { recursive: true });
            else if (kind === 'check') await rename(to, from);
            else {
              await record({ from, to });
              moves.push({ from, to });
            }
          }
          await strike(note);
        } catch (failure) {
          noteError(failure, 'moveNotes');
        }
      }
      tellArrived(moves);
      return moves;
    },
  };
}

export type MoveNotes = ReturnType<typeof createMoveNotes>;

/** Its copy is in place, and nobody has worked on in the folder itself. */
async function isReplaced({ from, identity, copy }: MoveNote): Promise<boolean> {
  if (!copy || !isSameFolder(await folderIdentity(copy.path), copy.identity)) return false;
  return isSameFolder(await folderIdentity(from), identity) && (await treeStamp(from).catch(() => '')) === copy.stamp;
}

async function isGoneTo({ from, copy }: MoveNote): Promise<boolean> {
  if (!copy || (await unlessMissing(lstat(from)))) return false;
  return isSameFolder(await folderIdentity(copy.path), copy.identity);
}

/** A drive gets another number each time it is plugged in, so that part does not count across launches. */
function isSameFolder(found: string | undefined, noted: string): boolean {
  return found?.replace(/^\d+:/, '') === noted.replace(/^\d+:/, '');
}
