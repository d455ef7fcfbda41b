/*
 * Reads the cloud copies of projects with the sync states of the local ones, and fetches or
 * removes a copy. A reading and an action each have their own flag and their own failure. follow
 * starts a visit, and its signal keeps late readings of an ended visit out of the store. An action
 * that succeeds reads the copies again instead of editing the list in place.
 */
import { NOT_REMOVED } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { readCopies } from '../../sync/newestCopy.ts';

type Copies = Awaited<ReturnType<typeof desktop.sync.cloudCopies>>;

interface SyncedProjects {
  read: Copies | null;
  /** Of those that lie on this computer, by their folder. */
  statuses: Record<Folder, SyncStatus>;
  /** Why they could not be read. */
  unread: string | null;
  isReading: boolean;

  isActing: boolean;
  failure: string | null;
  /** The one that could not be fetched. */
  refused: string | null;
}

/** What the signed-in workspace keeps in the cloud. */
export function createSyncedProjects() {
  const store = createStore<SyncedProjects>(() => ({
    read: null,
    statuses: {},
    unread: null,
    isReading: false,
    isActing: false,
    failure: null,
    refused: null,
  }));
  const { getState: now, setState: set } = store;
  let shown = new AbortController();

  async function load() {
    const { signal } = shown;
    set({ isReading: true, unread: null });
    try {
      const read = await readCopies();
      const here = read.copies.flatMap(({ projectPath }) => projectPath ?? []);
      // A status that fails becomes an empty list and flattens away, so one bad folder costs only
      // its own entry and not the whole reading.
      const statuses = await Promise.all(
        here.map((path) =>
          desktop.sync.status(path).then(
            (status) => [[path, status] as const],
            () => [],
          ),
        ),
      );
      if (!signal.aborted) set({ read, statuses: Object.fromEntries(statuses.flat()) });
    } catch (failure) {
      if (!signal.aborted) set({ unread: failureSentence(failure, "Couldn't read your synced projects.") });
    }
    if (!signal.aborted) set({ isReading: false });
  }

  async function act(work: () => Promise<unknown>, got?: string) {
    if (now().isActing) return;
    const { signal } = shown;
    set({ isActing: true, failure: null, refused: null });
    try {
      await work();
      // Once the visit has ended, the recent projects still get their refresh, but the copies are
      // not read again.
      await Promise.all([refreshProjects(), signal.aborted || load()]);
    } catch (failure) {
      const sentence = failureSentence(failure);
      // `got` comes from get alone, so only a failed fetch marks its tile.
      if (!signal.aborted && sentence !== NOT_REMOVED) set({ failure: sentence, refused: got ?? null });
    }
    // Runs also after an abort: act checks this flag first, and follow does not reset it.
    set({ isActing: false });
  }

  return {
    store,
    load,
    get: (compositionId: string) => act(() => desktop.sync.openFromCloud(compositionId), compositionId),
    remove: (compositionId: string) => act(() => desktop.sync.removeFromCloud(compositionId)),
    follow() {
      shown = new AbortController();
      void load();
      return () => shown.abort();
    },
  };
}
