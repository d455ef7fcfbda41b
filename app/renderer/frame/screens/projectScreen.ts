import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ComponentType } from 'react';

export interface ProjectScreenProps {
  project: RecentProject;
  onBack: () => void;
  onSwitch: (project: RecentProject) => void;
}

export type ProjectScreenView = ComponentType<ProjectScreenProps>;

/** One of both is set once the code has come, or could not. */
export interface LoaderState {
  view?: ProjectScreenView;
  failure?: Error;
}

/** The largest part of the pages' code: fetched right after the window's first picture, not before it. */
export function projectScreenLoader(load: () => Promise<ProjectScreenView>) {
  let state: LoaderState = {};
  let started: Promise<void> | undefined;
  const listeners = new Set<() => void>();

  function settle(next: LoaderState) {
    state = next;
    for (const listener of listeners) listener();
  }

  return {
    start: () =>
      (started ??= load().then(
        (view) => settle({ view }),
        (failure: unknown) => {
          console.error('[project screen] failed to load:', failure);
          settle({ failure: failure instanceof Error ? failure : new Error(String(failure)) });
        },
      )),
    get: () => state,
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

export type ProjectScreenLoader = ReturnType<typeof projectScreenLoader>;
