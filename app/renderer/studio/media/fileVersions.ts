import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** How often each file was replaced while this page was open. What is derived from a file is named with that count. */
const useVersions = create<ReadonlyMap<ProjectPath, number>>(() => new Map());

export const fileVersion = (path: ProjectPath): number => useVersions.getState().get(path) ?? 0;
export const useFileVersion = (path: ProjectPath): number => useVersions((versions) => versions.get(path) ?? 0);

export function noteReplaced(paths: readonly ProjectPath[]): void {
  if (paths.length === 0) return;
  const raised = paths.map((path) => [path, fileVersion(path) + 1] as const);
  useVersions.setState((versions) => new Map([...versions, ...raised]), true);
}
