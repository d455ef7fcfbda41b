import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const rendersBridge = {
  'renders:exportProject': call<(project: Folder, choice: 'mac' | 'cloud') => { path: string; error: string }>({
    tab: true,
  }),
  'renders:ended': event<{
    id: string;
    projectPath: Folder;
    complete: unknown;
    cancelled: unknown;
    error: string;
    entry: unknown;
  }>({ tab: true }),
  'renders:line': event<unknown>({ tab: true }),
  'renders:reveal': call<(project: Folder) => void>(),
};
