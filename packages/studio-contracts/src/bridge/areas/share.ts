import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const shareBridge = {
  'share:oldLink': call<(project: Folder) => boolean>({ tab: true }),
  'share:oldLinkOff': call<(project: Folder) => boolean>({ tab: true }),
  'share:progress': event<{ projectPath: Folder; publishing?: unknown }>({ tab: true }),
  'share:publish': call<(project: Folder) => { link: unknown; publishing: unknown }>({ tab: true }),
  'share:status': call<(project: Folder) => { link: unknown; publishing: unknown } | null>({ tab: true }),
  'share:unshare': call<(project: Folder) => { link: unknown }>({ tab: true }),
};
