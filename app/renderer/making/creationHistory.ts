/*
 * Keeps a live list of creation rows per project, shared by whoever asks for the same project
 * while somebody listens. The first listener starts the change signals and the first read; each
 * signal reads the whole list again, and the last listener to leave stops them. `useCreations`
 * hands this to React. The kinds that can be made sit in a separate store, filled once
 * `followCreationKinds` is called and read again on account events.
 */
import type { CreationKind, CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useSyncExternalStore } from 'react';
import { create } from 'zustand';
import { noteError } from '../frame/reports.ts';

interface CreationHistory {
  jobs: readonly CreationRow[];
  loading: boolean;
  /** A sentence. */
  error: string | null;
}

const nothing: CreationHistory = { jobs: [], loading: false, error: null };
const histories = new Map<Folder, ReturnType<typeof createHistory>>();

/** What was asked for in a project, and what became of it; followed for as long as somebody listens. */
export function creationHistory(project: Folder) {
  const known = histories.get(project) ?? createHistory(project);
  histories.set(project, known);
  return known;
}

function createHistory(project: Folder) {
  let state = nothing;
  let latest = 0;
  const listeners = new Set<() => void>();
  let stops: (() => void)[] = [];

  const set = (change: Partial<CreationHistory>) => {
    // A new object for each change is what tells `useSyncExternalStore` to render; between changes
    // `read` must return the same one.
    state = { ...state, ...change };
    for (const listener of listeners) listener();
  };
  async function refresh(): Promise<void> {
    // Reads can overlap. If the first (1) answers after the second (2) has begun, `latest` is 2
    // and its rows are dropped.
    const mine = ++latest;
    try {
      const jobs = await desktop.assetCreation.list(project);
      if (mine === latest) set({ jobs, loading: false, error: null });
    } catch (failure) {
      noteError(failure, 'creationHistory');
      const error = "Creation history couldn't be read. Check project files before generating again.";
      // Rows that were read before stay; only the error is added.
      if (mine === latest) set({ loading: false, error });
    }
  }

  const history = {
    read: () => state,
    refresh,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      if (listeners.size === 1) {
        stops = [
          desktop.assetCreation.onChanged(() => void refresh()),
          desktop.account.onEvent(() => {
            // The old rows go at once, and the refresh that follows outdates a read still running
            // from before the event.
            set(nothing);
            void refresh();
          }),
        ];
        void refresh();
      }
      return () => {
        listeners.delete(listener);
        if (listeners.size > 0) return;
        for (const stop of stops) stop();
        stops = [];
        // Outdates a read still under way, so that it changes nothing after the last listener has
        // gone.
        latest++;
        // Who listens again in this turn finds what was there.
        queueMicrotask(() => {
          // The identity check spares a newer history that has taken this project's place in the
          // map.
          if (listeners.size === 0 && histories.get(project) === history) histories.delete(project);
        });
      };
    },
  };
  return history;
}

export function useCreations(project: Folder): CreationHistory {
  // Both functions stay the same while the history is in the map, so a render doesn't subscribe
  // anew.
  const { read, subscribe } = creationHistory(project);
  return useSyncExternalStore(subscribe, read);
}

const useKinds = create<{ kinds: readonly CreationKind[] }>(() => ({ kinds: [] }));

/** What can be made here: nothing without the maker's services. */
export const useCreationKinds = () => useKinds(({ kinds }) => kinds);

export function followCreationKinds(): () => void {
  const read = () =>
    void desktop.assetCreation.kinds().then(
      (kinds) => useKinds.setState({ kinds }),
      (failure: unknown) => noteError(failure, 'creationKinds'),
    );
  read();
  return desktop.account.onEvent(read);
}
