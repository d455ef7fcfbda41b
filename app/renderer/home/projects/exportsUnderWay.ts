/*
 * Keeps the first export in line of each project, with the seconds it has left. `followExports`
 * fills the store from the desktop's events, and `useExportOf` reads one project's entry.
 */
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { lineTimes } from '../../exports/timeLeft.ts';

interface ExportUnderWay extends RenderEntry {
  /** Null while nobody can tell. */
  leftSeconds: number | null;
}

/** The first export in line of each project that has one. */
const useExports = create<{ byProject: ReadonlyMap<Folder, ExportUnderWay> }>(() => ({ byProject: new Map() }));

/**
 * Other projects' entries keep their identity when the map is copied, so their news does not
 * render this caller again.
 */
export function useExportOf(project: Folder): ExportUnderWay | undefined {
  return useExports(({ byProject }) => byProject.get(project));
}

export function followExports(): () => void {
  return desktop.renders.onLine(({ line: [first], projectPath }) =>
    useExports.setState(({ byProject }) => {
      const next = new Map(byProject);
      const before = byProject.get(projectPath);
      // The last estimate is handed on only while the same job is first; another job begins with
      // null.
      const shown = before?.jobId === first?.jobId ? (before?.leftSeconds ?? null) : null;
      if (first) next.set(projectPath, { ...first, leftSeconds: lineTimes([first], shown, Date.now()).leftSeconds });
      else next.delete(projectPath);
      return { byProject: next };
    }),
  );
}
