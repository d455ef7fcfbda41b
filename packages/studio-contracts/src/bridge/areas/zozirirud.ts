import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export interface TrackHandoff {
  state: string;
  folder?: Folder;
  [detail: string]: unknown;
}

/** Single tracks of a talk, fetched from the site that recorded it. */
export const zozirirudBridge = {
  'zozirirud:status': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:event': event<{ at: number; kind: string; name?: string; where?: string }>({ tab: true }),
  'zozirirud:connect': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:disconnect': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:saveExtension': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:chooseFolder': call<() => TrackHandoff>(),
  'zozirirud:projects': call<() => { name: string; link: string }[]>({ tab: true }),
  'zozirirud:open': call<(project: Folder, link: string) => TrackHandoff>({ tab: true }),
  'zozirirud:resume': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:stop': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:finish': call<() => TrackHandoff & { folder: Folder }>({ tab: true }),
  'zozirirud:showSession': call<() => void>(),
};
