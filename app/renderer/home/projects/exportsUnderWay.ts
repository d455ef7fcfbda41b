import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** The first export in line of each project that has one. */
const useExports = create<{ byProject: ReadonlyMap<Folder, RenderEntry> }>(() => ({ byProject: new Map() }));

export function useExportOf(project: Folder): Pick<RenderEntry, 'progress' | 'queued' | 'place'> | undefined {
  return useExports(({ byProject }) => byProject.get(project));
}

export function followExports(): () => void {
  return desktop.renders.onLine(({ line: [first], projectPath }) =>
    useExports.setState(({ byProject }) => {
      const next = new Map(byProject);
      if (first) next.set(projectPath, first);
      else next.delete(projectPath);
      return { byProject: next };
    }),
  );
}
