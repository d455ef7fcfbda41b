import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export interface ShareState {
  link: string | null;
  publishing: boolean;
}

export const shareBridge = {
  'share:status': call<(project: Folder) => ShareState | null>({ tab: true }),
  'share:progress': event<{ projectPath: Folder; publishing?: boolean }>({ tab: true }),
  'share:publish': call<(project: Folder) => ShareState>({ tab: true }),
  'share:unshare': call<(project: Folder) => ShareState>({ tab: true }),
  'share:oldLink': call<(project: Folder) => boolean>({ tab: true }),
  'share:oldLinkOff': call<(project: Folder) => boolean>({ tab: true }),
};
