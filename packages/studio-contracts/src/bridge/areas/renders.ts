import type { FinishedExport } from '../../render/exportRecords.ts';
import type { RenderEntry } from '../../render/renderRecords.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const rendersBridge = {
  'renders:exportProject': call<
    (project: Folder, target: 'mac' | 'cloud') => { path: Folder; jobId: string } | { path: Folder; error: string }
  >({ tab: true }),
  'renders:line': event<RenderEntry[]>({ tab: true }),
  'renders:ended': event<{
    id: string;
    projectPath: Folder;
    complete: boolean;
    cancelled: boolean;
    error?: string;
    entry?: FinishedExport;
  }>({ tab: true }),
  'renders:reveal': call<(project: Folder) => void>(),
};
