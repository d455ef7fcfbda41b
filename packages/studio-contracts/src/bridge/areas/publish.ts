import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const publishBridge = {
  'publish:acknowledge': call<(jobId: string) => void>({ tab: true }),
  'publish:analytics': call<(jobId: string, days: number) => unknown>({ tab: true }),
  'publish:cancel': call<(project: Folder) => void>({ tab: true }),
  'publish:cancelConnect': call<() => void>({ tab: true }),
  'publish:cancelJob': call<(jobId: string) => unknown>({ tab: true }),
  'publish:connect': call<(platform: string) => unknown>({ tab: true }),
  'publish:deleteJob': call<(jobId: string) => unknown>({ tab: true }),
  'publish:disconnect': call<(platform: string) => unknown>({ tab: true }),
  'publish:draftDetails': call<(project: Folder) => unknown>({ tab: true }),
  'publish:editJob': call<(jobId: string, changes: unknown) => unknown>({ tab: true }),
  'publish:jobs': call<(start: string, end: string) => unknown>({ tab: true }),
  'publish:lastForm': call<(project: Folder, platform: string) => unknown>({ tab: true }),
  'publish:nextSlot': call<(after: string) => { scheduled_at: unknown } | null>({ tab: true }),
  'publish:notices': call<() => unknown>({ tab: true }),
  'publish:progress': event<unknown>({ tab: true }),
  'publish:overview': call<(days: number) => unknown>({ tab: true }),
  'publish:publish': call<(project: Folder, form: unknown, platform: string) => unknown>(),
  'publish:stats': call<(jobId: string) => unknown>({ tab: true }),
  'publish:statsList': call<() => unknown>({ tab: true }),
  'publish:status': call<(pathOrNull: unknown) => unknown>({ tab: true }),
};
