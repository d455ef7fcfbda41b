import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteHomeQueue } from '@vantora/system/reports/noteHomeQueue.ts';
import { pathKey, projectNameKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { access, lstat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import type { FolderMoves } from '../projects/folderMoves.ts';
import { readFolderManifest } from '../projects/manifest.ts';
import { typedProjectName } from '../projects/projectNames.ts';
import type { RecentRecord, Recents } from './recents.ts';

export interface RenameParts {
  recents: Recents;
  moves: Pick<FolderMoves, 'move'>;
  /** Somebody works in the project or looks at it: its folder stays for now. */
  isBusy: (path: string) => boolean;
  onNamed: (path: string, name: string) => void;
  onMoved: (from: string, to: string) => void;
  /** How often a busy project is looked at again. */
  pollMs?: number;
}

/** A project has its new name at once; its folder takes the name when nobody uses it. */
export function createRenames({ recents, moves, isBusy, onNamed, onMoved, pollMs = 5000 }: RenameParts) {
  const parked = new Map<string, NodeJS.Timeout>();
  const running = new Map<string, Promise<void>>();

  async function assertFree(record: RecentRecord, name: string) {
    const key = projectNameKey(name);
    const folder = dirname(record.path);
    const target = join(folder, name);
    const isTaken = (await recents.read()).some(
      (other) => other.path !== record.path && dirname(other.path) === folder && projectNameKey(other.name) === key,
    );
    const isThere = pathKey(target) !== pathKey(record.path) && (await unlessMissing(lstat(target))) !== undefined;
    if (isTaken || isThere) throw new Refusal(`“${name}” is taken. Choose another name.`);
  }

  /** Answers where the folder lies now, when it moved. */
  async function moveNow(path: string): Promise<string | undefined> {
    const record = await recents.find(path);
    if (!record?.folderFollows) return undefined;
    const to = join(dirname(record.path), record.name);
    await moves.move(record.path, to, () => settle(record.path, to));
    onMoved(record.path, to);
    return to;
  }

  async function settle(from: string, to: string) {
    await recents.changeRecord(from, ({ folderFollows: _owed, ...record }) => ({
      ...record,
      path: to,
      ...(record.name !== basename(to) && { folderFollows: true }), // renamed again meanwhile
    }));
  }

  /** Moves the folder of a project that owes it, now or as soon as nobody uses the project. */
  function follow(path: string): void {
    const key = pathKey(path);
    clearTimeout(parked.get(key));
    parked.delete(key);
    if (running.has(key)) return;
    if (isBusy(path)) {
      parked.set(key, setTimeout(() => follow(path), pollMs).unref());
      return;
    }
    const move = moveNow(path)
      .finally(() => running.delete(key))
      .then((at) => at && follow(at))
      // It still owes the name, and is asked again at the next launch.
      .catch((failure: unknown) => noteError(failure, 'folderFollows'));
    running.set(
      key,
      move.then(() => {}),
    );
  }

  return {
    follow,

    async rename(path: string, typed: string): Promise<void> {
      const name = typedProjectName(typed);
      const record = await recents.find(path);
      if (!record) throw new Refusal('This project is no longer in your list.');
      if (name === record.name) return;
      const turn = async () => {
        await assertFree(record, name);
        // A folder that somebody else keeps elsewhere is theirs to name.
        const follows = !record.importedFrom && basename(record.path) !== name;
        await recents.changeRecord(path, ({ folderFollows: _owed, ...known }) => ({
          ...known,
          name,
          ...(follows && { folderFollows: true }),
        }));
      };
      await withFileLock(dirname(record.path), turn, { kind: 'rename', onWait: noteHomeQueue });
      await nameManifest(record.path, name);
      onNamed(record.path, name);
      follow(record.path);
    },

    /** At launch: what a quit or a crash left open. */
    async loadOwed(): Promise<void> {
      for (const { path, name, folderFollows } of await recents.read()) {
        if (!folderFollows) continue;
        const target = join(dirname(path), name);
        if (!(await isThere(path)) && (await isThere(target))) await settle(path, target);
        else follow(path);
      }
    },

    /** At the end, when nobody looks any more. */
    async finish(budgetMs = 3000): Promise<void> {
      // A copy: `follow` parks a project again that is still in use.
      for (const [path, timer] of [...parked]) {
        clearTimeout(timer);
        parked.delete(path);
        follow(path);
      }
      await Promise.race([Promise.all(running.values()), wait(budgetMs, undefined, { ref: false })]);
      for (const timer of parked.values()) clearTimeout(timer);
    },
  };
}

/** The name goes with the folder to other computers. A manifest that cannot be read is left alone. */
async function nameManifest(path: string, name: string) {
  const manifest = await readFolderManifest(path).catch(() => undefined);
  if (manifest) await writeJson(join(path, 'project.json'), { ...manifest, name });
}

async function isThere(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}
