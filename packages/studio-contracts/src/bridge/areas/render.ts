import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const renderBridge = {
  'render:chooseExportFolder': call<() => unknown>(),
  'render:cloudArchive': call<
    (project: Folder) => {
      leftOut: unknown;
      missing: unknown;
      tooBig: unknown;
      sizeBytes: unknown;
      limitBytes: unknown;
    }
  >({ tab: true }),
  'render:exportedVideo': call<(project: Folder) => unknown>(),
  'render:exportFolder': call<() => { current: { path: string; name: string; missing: unknown } }>({ tab: true }),
  'render:exportPicks': call<(project: Folder) => unknown>({ tab: true }),
  'render:ffmpegStatus': call<() => { ok: boolean }>({ tab: true }),
  'render:lastExport': call<
    (project: Folder) => { id: string; filename: string; current: unknown; settings: unknown } | null
  >({ tab: true }),
  'render:lastExportSettings': call<(project: Folder) => unknown>({ tab: true }),
  'render:openExport': call<(project: Folder, fileName: unknown) => void>(),
  'render:revealExport': call<(project: Folder, fileName?: unknown) => void>(),
  'render:saveExportPicks': call<(project: Folder, picks: unknown) => void>({ tab: true }),
  'render:saveLog': call<(jobId: string) => unknown>({ tab: true }),
  'render:useExportFolder': call<(folder: string) => unknown>({ tab: true }),
};
