import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { mkdir, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import type { FolderMoves, MoveOptions } from './folderMoves.ts';
import type { FolderMove } from './moveNotes.ts';
import { isVantoraProject, namesIn } from '../projectFolder.ts';
import { freeName, takenBy } from '../projectNames.ts';
import type { Recents } from '../list/recents.ts';

export interface MoverParts {
  recents: Recents;
  moves: Pick<FolderMoves, 'move'>;
  /** Why a project must stay where it is for now: an agent works in it, another program has it open. */
  whyItStays: (project: string) => Promise<string | undefined>;
  onMoved: (from: string, to: string) => Promise<void>;
}

/** The list has a project at its new place. A name that was its folder's is the new folder's. */
export async function recordMove(recents: Pick<Recents, 'changeRecord'>, { from, to }: FolderMove): Promise<void> {
  await recents.changeRecord(from, ({ folderFollows, ...record }) => {
    const name = record.name === basename(from) && !folderFollows ? basename(to) : record.name;
    return { ...record, path: to, name, ...(folderFollows && name !== basename(to) && { folderFollows }) };
  });
}

/** The projects that lie right in a folder; no links. */
export async function projectsIn(folder: string): Promise<string[]> {
  const entries = await unlessMissing(readdir(folder, { withFileTypes: true }), []);
  const folders = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'));
  const paths = folders.map(({ name }) => join(folder, name)).sort();
  const names = await Promise.all(paths.map((path) => namesIn(path).catch(() => [])));
  return paths.filter((_path, at) => isVantoraProject(names[at]!));
}

/** Moves single projects into another folder of the app's. */
export function createProjectMover({ recents, moves, whyItStays, onMoved }: MoverParts) {
  async function namesTakenIn(folder: string, project: string) {
    const listed = (await recents.read()).filter(({ path }) => dirname(path) === folder && path !== project);
    return takenBy([...(await namesIn(folder)), ...listed.flatMap(({ path, name }) => [basename(path), name])]);
  }

  return {
    whyItStays,

    /** A `Refusal` says why the project stayed. With `keepName` a taken name is such a reason. */
    async moveInto(
      from: string,
      folder: string,
      { keepName = false, check }: Pick<MoveOptions, 'check'> & { keepName?: boolean } = {},
    ): Promise<{ to: string; leftover?: string }> {
      if (pathKey(dirname(from)) === pathKey(folder)) return { to: from };
      const isTaken = await namesTakenIn(folder, from);
      if (keepName && isTaken(basename(from))) {
        throw new Refusal(`Another project is already named ${JSON.stringify(basename(from))}.`);
      }
      const to = join(folder, freeName(basename(from), isTaken));
      await mkdir(folder, { recursive: true });
      const assertMayMove = async () => {
        const reason = await whyItStays(from);
        if (reason) throw new Refusal(reason);
        await check?.();
      };
      const record = () => recordMove(recents, { from, to });
      const left = await moves.move(from, to, record, { what: 'moved', check: assertMayMove });
      await onMoved(from, to);
      return { to, ...left };
    },
  };
}

export type ProjectMover = ReturnType<typeof createProjectMover>;
