import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { keptText } from './keptText.ts';

interface StoredForm<State> {
  /** What was stored is as old as the app may be: none of it can be relied on. */
  read: (saved: Partial<State>) => State;
  /** Nothing: there is nothing to keep. */
  write: (state: State) => unknown;
}

/** One store for each project, kept over reloads and crashes. A project that moves takes its store along. */
export function storedByPath<State extends object>(name: string, { read, write }: StoredForm<State>) {
  const stores = new Map<Folder, StoreApi<State>>();

  function parse(text: string | null): State {
    try {
      return read((JSON.parse(text ?? 'null') as Partial<State> | null) ?? {});
    } catch {
      return read({});
    }
  }

  function save(project: Folder, state: State) {
    try {
      const kept = write(state);
      keptText(name, project).write(kept === undefined ? null : JSON.stringify(kept));
    } catch (failure) {
      console.warn(`[${name}]`, failure);
    }
  }

  function storeOf(project: Folder): StoreApi<State> {
    const known = stores.get(project);
    if (known) return known;
    const kept = keptText(name, project);
    const store = createStore<State>(() => parse(kept.read()));
    kept.onLater((text) => store.setState(parse(text), true));
    store.subscribe((state) => {
      for (const [at, one] of stores) if (one === store) save(at, state);
    });
    stores.set(project, store);
    return store;
  }

  function forget(project: Folder): void {
    stores.delete(project);
    keptText(name, project).write(null);
  }

  return {
    storeOf,
    forget,
    move: (from: Folder, to: Folder): void => {
      const store = storeOf(from);
      forget(from);
      stores.set(to, store);
      save(to, store.getState());
    },
  };
}
