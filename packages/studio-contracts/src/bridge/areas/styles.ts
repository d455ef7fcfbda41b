import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const stylesBridge = {
  'styles:cancel': call<(project: Folder) => void>({ tab: true }),
  'styles:extract': call<(project: Folder, name: string, replaceId?: string) => unknown>({ tab: true }),
  'styles:list': call<() => unknown>({ tab: true }),
  'styles:ofProject': call<(project: Folder) => unknown>({ tab: true }),
  'styles:progress': event<unknown>({ tab: true }),
  'styles:remove': call<(styleId: string) => unknown>({ tab: true }),
  'styles:rename': call<(styleId: string, name: string) => unknown>({ tab: true }),
  'styles:running': call<() => unknown>({ tab: true }),
  'styles:sources': call<(project: Folder) => { sessions: unknown; missing: unknown; otherEngines: unknown }>({
    tab: true,
  }),
};
