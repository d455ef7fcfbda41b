import type { HandoffEvent, RecordedProject, TrackHandoff } from '../../podcast/trackHandoff.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

/** Single tracks of a talk, which the person downloads from the site that has recorded it. */
export const zozirirudBridge = {
  'zozirirud:status': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:event': event<HandoffEvent>({ tab: true }),
  'zozirirud:connect': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:disconnect': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:saveExtension': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:chooseFolder': call<() => TrackHandoff>(),
  'zozirirud:projects': call<() => RecordedProject[]>({ tab: true }),
  'zozirirud:open': call<(project: Folder, link: string) => TrackHandoff>({ tab: true }),
  'zozirirud:resume': call<() => TrackHandoff>({ tab: true }),
  'zozirirud:stop': call<() => TrackHandoff>({ tab: true }),
  /** The tracks are whole: answers the folder that the podcast begins with. */
  'zozirirud:finish': call<() => { folder: Folder; micTracks: number }>({ tab: true }),
  'zozirirud:showSession': call<() => void>(),
};
