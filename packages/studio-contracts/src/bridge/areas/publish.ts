import type {
  PublishFailure,
  PublishJob,
  PublishPlatform,
  PublishProgress,
  PublishRun,
  PublishStatus,
} from '../../publish/publishRecords.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

type Facts = Record<string, unknown>;
type OrFailure<Answer> = Answer | PublishFailure;

export const publishBridge = {
  'publish:status': call<(project: Folder | null) => OrFailure<PublishStatus>>({ tab: true }),
  'publish:connect': call<(platform: PublishPlatform) => OrFailure<{ connected: boolean; timedOut?: boolean }>>({
    tab: true,
  }),
  'publish:cancelConnect': call<() => void>({ tab: true }),
  'publish:disconnect': call<(platform: PublishPlatform) => OrFailure<Facts>>({ tab: true }),

  // One post
  'publish:draftDetails': call<(project: Folder) => OrFailure<{ title: string; description: string; tags: string[] }>>({
    tab: true,
  }),
  'publish:lastForm': call<(project: Folder, platform: PublishPlatform) => Facts | null>({ tab: true }),
  'publish:nextSlot': call<(after: string) => { scheduled_at: string } | null>({ tab: true }),
  'publish:publish': call<(project: Folder, form: Facts, platform: PublishPlatform) => OrFailure<PublishRun>>(),
  'publish:progress': event<PublishProgress>({ tab: true }),
  'publish:cancel': call<(project: Folder) => void>({ tab: true }),

  // The calendar; times in ISO form
  'publish:jobs': call<(start: string, end: string) => OrFailure<PublishJob[]>>({ tab: true }),
  'publish:notices': call<() => OrFailure<PublishJob[]>>({ tab: true }),
  'publish:acknowledge': call<(jobId: string) => void>({ tab: true }),
  'publish:editJob': call<(jobId: string, changes: Facts) => OrFailure<PublishJob>>({ tab: true }),
  'publish:cancelJob': call<(jobId: string) => OrFailure<Facts>>({ tab: true }),
  'publish:deleteJob': call<(jobId: string) => OrFailure<Facts>>({ tab: true }),

  // How posts do
  'publish:stats': call<(jobId: string) => OrFailure<Facts>>({ tab: true }),
  'publish:statsList': call<() => OrFailure<Facts[]>>({ tab: true }),
  'publish:analytics': call<(jobId: string, days: number) => OrFailure<Facts>>({ tab: true }),
  'publish:overview': call<(days: number) => OrFailure<Facts>>({ tab: true }),
};
