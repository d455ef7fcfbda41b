import type { ExportChoices } from '../../exports/exportChoices.ts';
import type {
  CloudUpload,
  ExportFolders,
  FinishedExport,
  LastExport,
  OfferedExport,
} from '../../exports/exportRecords.ts';
import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const renderBridge = {
  'render:ffmpegStatus': call<() => { ok: boolean }>({ tab: true }),
  /** For films of that project, or of several. */
  'render:exportFolder': call<(project?: Folder) => ExportFolders>({ tab: true }),
  'render:chooseExportFolder': call<() => ExportFolders | null>(),
  /** Takes only a folder that was offered. */
  'render:useExportFolder': call<(folder: Folder) => ExportFolders>({ tab: true }),
  /** Newest first. */
  'render:finishedExports': call<(project: Folder) => FinishedExport[]>({ tab: true }),
  'render:exportChoices': call<(project: Folder) => OfferedExport>({ tab: true }),
  'render:exportPicks': call<(project: Folder) => Partial<ExportChoices>>({ tab: true }),
  'render:saveExportPicks': call<(project: Folder, picks: Partial<ExportChoices>) => void>({ tab: true }),
  'render:lastExport': call<(project: Folder) => LastExport | null>({ tab: true }),
  'render:lastExportSettings': call<(project: Folder) => ExportChoices | null>({ tab: true }),
  'render:exportedVideo': call<(project: Folder) => { folder: Folder; name: string } | 'cancelled' | null>(),
  'render:openExport': call<(project: Folder, filename: string) => void>(),
  'render:revealExport': call<(project: Folder, filename?: string) => void>(),
  /** Shows the folder that a film was saved in, also when the film has left it. */
  'render:revealExportFolder': call<(project: Folder, filename: string) => void>(),
  /** Answers the path of the text file. */
  'render:saveLog': call<(jobId: string) => string | null>({ tab: true }),
  'render:cloudArchive': call<(project: Folder) => CloudUpload>({ tab: true }),
};
