import type { Epoch, Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

/** Bytes; both 0 while the files are prepared. */
export interface Publishing {
  sent: number;
  total: number;
}

/** The link under which anyone gets a project's files. */
export interface ShareState {
  /** `changedFiles`: since it was published. */
  link: { url: string; sharedAt: Epoch; changedFiles: number } | null;
  publishing: Publishing | null;
}

export const shareBridge = {
  'share:status': call<(project: Folder) => ShareState | null>({ tab: true }),
  'share:progress': event<{ projectPath: Folder; publishing: Publishing | null }>({ tab: true }),
  'share:publish': call<(project: Folder) => ShareState>({ tab: true }),
  'share:unshare': call<(project: Folder) => ShareState>({ tab: true }),
  'share:oldLink': call<(project: Folder) => boolean>({ tab: true }),
  'share:oldLinkOff': call<(project: Folder) => boolean>({ tab: true }),
};
