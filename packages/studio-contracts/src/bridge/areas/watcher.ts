import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const watcherBridge = {
  'watcher:changed': event<{
    projectPath: Folder;
    files: unknown;
    elements: unknown;
    writes: unknown;
    films: unknown;
    gone?: unknown;
    words?: unknown;
    timing: unknown;
  }>({ tab: true }),
  'watcher:stopped': event<{ projectPath: Folder; why?: 'moving' }>({ tab: true }),
  'watcher:start': call<(pathNoneOnly: unknown) => void>({ tab: true }),
  'watcher:stop': call<() => void>({ tab: true }),
};
