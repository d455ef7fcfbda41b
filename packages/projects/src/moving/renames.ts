import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey, projectNameKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { access, lstat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import type { FolderMoves } from './folderMoves.ts';
import { readFolderManifest } from '../manifest.ts';
import { folderRefusal } from '../placeProject.ts';
import { ProjectHeld, admitWhile } from '../projectHolds.ts';
import { typedProjectName } from '../projectNames.ts';
import { inHomeTurn } from '../list/homeTurn.ts';
import { recordMove } from './projectMover.ts';
import type { RecentRecord, Recents } from '../list/recents.ts';

export interface RenameParts {
  recents: Recents;
  moves: Pick<FolderMoves, 'move'>;
  /** Somebody works in the project or looks at it: its folder stays for now. */
  isBusy: (path: string) => boolean;
  onNamed: (path: string, name: string) => void;
  onMoved: (from: string, to: string) => void;
  /** Gives the project's copy in the cloud its name first, and answers whether it has one; a failure refuses the rename. */
  renameElsewhere?: (path: string, name: string) => Promise<boolean>;
  /** How often a busy project is looked at again. */
  pollMs?: number;
}

/** Somebody began to work in the project at the last moment. */
class InUse extends Refusal {}

/** A project has its new name at once; its folder takes the name when nobody uses it. */
export function createRenames({ pollMs = 5000, ...parts }: RenameParts) {
  const { recents, moves, isBusy, onNamed, onMoved, renameElsewhere } = parts;
  const parked = new Map<string, { path: string; timer: NodeJS.Timeout }>();
  const running = new Map<string, Promise<void>>();
  /** Asked for while they ran. */
  const again = new Set<string>();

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
    const began = performance.now();
    /** Asked when the project is held, and again when all who had it open have let go. */
    const checks: number[] = [];
    const tell = (outcome: string) =>
      track('desktop_folder_rename', {
        took_ms: Math.round(performance.now() - began),
        settle_ms: Math.round((checks.at(-1) ?? 0) - (checks[0] ?? 0)),
        outcome,
      });
    const check = () => {
      checks.push(performance.now());
      if (isBusy(path)) throw new InUse('An agent is working on this project. Rename it when it finishes.');
    };
    try {
      await moves.move(record.path, to, () => recordMove(recents, { from: record.path, to }), { check });
    } catch (failure) {
      tell(failure instanceof Refusal ? 'refused' : 'failed');
      if (!(failure instanceof InUse || failure instanceof ProjectHeld)) throw folderRefusal('rename', failure);
      park(path);
      return undefined;
    }
    const isReadable = await readFolderManifest(to).then(
      () => true,
      () => false,
    );
    tell(isReadable ? 'moved' : 'renamed-unread');
    onMoved(record.path, to);
    return to;
  }

  function park(path: string) {
    parked.set(pathKey(path), { path, timer: setTimeout(() => follow(path), pollMs).unref() });
  }

  /** Moves the folder of a project that owes it, now or as soon as nobody uses the project. */
  function follow(path: string): void {
    const key = pathKey(path);
    clearTimeout(parked.get(key)?.timer);
    parked.delete(key);
    if (running.has(key)) return void again.add(key);
    if (isBusy(path)) return park(path);
    const move = moveNow(path)
      .finally(() => running.delete(key))
      .then((at) => at && follow(at))
      // It still owes the name, and is asked again at the next launch.
      .catch((failure: unknown) => noteError(failure, 'folderFollows'))
      .then(() => again.delete(key) && follow(path));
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
      // Not while its folder moves, and its folder does not begin to move meanwhile.
      await admitWhile(record.path, async () => {
        await assertFree(record, name);
        const isNamedElsewhere = await renameElsewhere?.(record.path, name);
        await inHomeTurn('rename', turn).catch((cause: unknown) => {
          if (!isNamedElsewhere) throw cause;
          noteError(cause, 'renamedElsewhereOnly');
          throw new Refusal(`This project is “${name}” in the cloud now, but not on this computer. Try again.`, {
            cause,
          });
        });
        await nameManifest(record.path, name).catch((failure: unknown) => noteError(failure, 'nameManifest'));
      });
      onNamed(record.path, name);
      follow(record.path);
    },

    /** At launch: what a quit or a crash left open. */
    async loadOwed(): Promise<void> {
      for (const { path, name, folderFollows } of await recents.read()) {
        if (!folderFollows) continue;
        const target = join(dirname(path), name);
        if ((await isThere(path)) || !(await isThere(target))) follow(path);
        else {
          await recordMove(recents, { from: path, to: target });
          onMoved(path, target); // a window may open on the project by its old address
        }
      }
    },

    /** At the end, when nobody looks any more: agents that are being stopped free their projects meanwhile. Answers how it went. */
    async finish(budgetMs = 3000): Promise<string> {
      const began = performance.now();
      for (;;) {
        // A copy: `follow` parks a project again that is still in use.
        for (const { path } of [...parked.values()]) follow(path);
        const ms = Math.round(performance.now() - began);
        if (!running.size && !parked.size) return `done after ${ms} ms`;
        if (ms >= budgetMs) {
          for (const { timer } of parked.values()) clearTimeout(timer);
          return `still waiting after ${ms} ms: ${parked.size} parked, ${running.size} moving`;
        }
        await wait(20);
      }
    },
  };
}

/** The name goes with the folder to other computers. A manifest that cannot be read or written is left alone. */
async function nameManifest(path: string, name: string) {
  const manifest = await readFolderManifest(path).catch(() => undefined);
  if (manifest) await writeJsonInside(path, 'project.json', { ...manifest, name });
}

async function isThere(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}
