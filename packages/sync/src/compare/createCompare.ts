/*
 * Brings copies of cloud versions into one folder for each project and comparison session, and
 * takes that folder away again. A fetch goes through the shared runner and copies the versions one
 * after another, then adds the version both sides began from if it can be had. Closing a
 * comparison can overlap with its fetch, so the two meet through the set of released folders and
 * the running operation's abort signal. The removal waits until that operation is done.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { FETCH_STOPPED } from '@vantora/studio-contracts/sync/fetchStopped.ts';
import type { CompareRequest, ComparedCopy } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { bindingId } from '../bindings/bindingStore.ts';
import type { EngineCore } from '../engine/engineCore.ts';
import type { createRunner } from '../engine/runner.ts';
import type { Statuses } from '../engine/statuses.ts';
import { summaryOf } from '../engine/remoteState.ts';
import type { SyncRun } from '../engine/syncRun.ts';
import type { BindingKey, SyncedFile, SyncEngine, SyncSnapshot } from '../records.ts';
import { createCompareFolders } from './compareFolders.ts';
import { copyVersion, namesFolder, removeCopy, startOf } from './copyVersion.ts';

interface CompareParts {
  core: EngineCore;
  run: ReturnType<typeof createRunner>;
  statuses: Statuses;
}

/** Brings other versions of a project here, for as long as somebody compares them or an agent reads them. */
export function createCompare({ core, run, statuses }: CompareParts) {
  const { host, running } = core;
  const root = join(host.folder, 'compare');
  const folders = createCompareFolders(root, { hasJobEnded: host.hasJobEnded, onRemove: host.hideFolder });
  /** Comparisons that were closed while their versions were on the way. */
  const released = new Set<Folder>();

  function folderOf(key: BindingKey, session: string): Folder {
    // The session becomes one segment of the path, so a name with a slash, or "..", is refused
    // before the join and the result stays below the compare folder.
    if (!namesFolder(session)) throw new Refusal('This comparison has no name that can be used.');
    return join(root, bindingId(key), session);
  }

  async function copyAll(mine: SyncRun, session: Folder, { keep = false, snapshotIds }: CompareRequest) {
    // An id asked for twice is copied once: a, b, a gives two copies, in the order of first
    // mention. An empty list is refused as well, because every alone would accept it.
    const ids = [...new Set(snapshotIds)];
    if (!ids.length || !ids.every(namesFolder)) throw new Refusal('There is no other version to compare.');
    const checkOpen = () => {
      if (released.has(session) || mine.signal.aborted) throw new Refusal(FETCH_STOPPED);
    };
    await folders.sweep();
    const captured = await statuses.captureBound(mine.binding, mine.signal);
    // Where the project can't be captured, the list of local files is empty and the fetch goes on
    // without them.
    const local = captured.at === 'captured' ? captured.manifest.document.files : [];
    const told: ComparedCopy[] = [];
    const snapshots: SyncSnapshot[] = [];
    for (const id of ids) {
      checkOpen();
      const { folder, snapshot } = await copyVersion(mine, { id, keep, local, session });
      snapshots.push(snapshot);
      const isOwn = mine.binding.savedHere.includes(id);
      told.push({ ...serve(folder, snapshot), ...(isOwn && { role: 'saved-here' }) });
    }
    // Asked again before and after the start version, since the comparison may have been closed
    // during the last copy.
    checkOpen();
    const start = await copyStart(mine, startOf(mine, snapshots), { keep, local, session });
    checkOpen();
    return start ? [...told, start] : told;
  }

  const serve = (folder: Folder, snapshot: SyncSnapshot): ComparedCopy => ({
    ...{ folder, snapshot: summaryOf(snapshot), studioId: host.showFolder(folder) },
  });

  /** The others are worth seeing without it. */
  async function copyStart(
    mine: SyncRun,
    id: string | null,
    copying: { keep: boolean; local: SyncedFile[]; session: Folder },
  ): Promise<ComparedCopy | null> {
    if (id === null) return null;
    // This id comes from the binding or the service and not from the request, so it has not been
    // through the check on the requested ids.
    if (!namesFolder(id)) {
      console.warn("[sync] compare: the base's id can't name a folder:", id);
      return null;
    }
    try {
      const { folder, snapshot } = await copyVersion(mine, { id, ...copying });
      return { ...serve(folder, snapshot), role: 'start' };
    } catch (failure) {
      // A stop has to reach the caller. Any other failure costs only this one copy, and what it
      // left half done is removed.
      if (mine.signal.aborted) throw failure;
      console.warn('[sync] compare: no copy of the version both started from:', failure);
      await removeCopy(join(copying.session, id));
      return null;
    }
  }

  const compare: Pick<SyncEngine, 'fetchForCompare' | 'handOffCompare' | 'releaseCompare'> = {
    async fetchForCompare(project, request) {
      const { session } = request;
      let folder: Folder | undefined;
      let signal: AbortSignal | undefined;
      try {
        return await run(
          project,
          (mine) => {
            // Kept outside the callback so that the catch below can tell a stop from a failure. It
            // stays undefined when the run fails before it gets here.
            ({ signal } = mine);
            const own = (folder = folderOf(mine.key, session));
            return folders.use(own, () => copyAll(mine, own, request));
          },
          { session },
        );
      } catch (failure) {
        // With a signal at hand, its state alone decides. The error's name counts only when the
        // callback never began.
        const isStopped = signal?.aborted ?? (failure instanceof Error && failure.name === 'AbortError');
        throw isStopped ? new Refusal(FETCH_STOPPED, { cause: failure }) : failure;
      } finally {
        // The mark goes once the fetch has ended, or a later fetch for the same session would be
        // refused at its first check.
        if (folder) released.delete(folder);
        statuses.tell(project, await statuses.status(project));
      }
    },

    async releaseCompare(project, session) {
      const key = await core.keyOf(project);
      if (!key) return;
      const folder = folderOf(key, session);
      const operation = running.get(project);
      folders.drop(folder);
      // An operation of another session, or one without a session, keeps running. For a matching
      // one the order matters: mark, abort, wait, and only then remove, or the fetch could still
      // write into the folder after its removal.
      if (operation?.session === session) {
        released.add(folder);
        operation.controller.abort();
        await operation.done;
      }
      await folders.remove(folder);
    },

    async handOffCompare(project, session, jobId) {
      const key = await core.keyOf(project);
      if (key) folders.hold(folderOf(key, session), jobId ?? null);
    },
  };
  return { ...compare, end: folders.end };
}
