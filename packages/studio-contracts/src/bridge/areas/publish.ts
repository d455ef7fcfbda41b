import type { CountedPosts, Overview, PostStats, VideoInsights } from '../../publish/insights.ts';
import type { PublishForm } from '../../publish/publishFields.ts';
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

type OrFailure<Answer> = Answer | PublishFailure;

/** Nothing here throws: what fails answers a `PublishFailure`. Times are in ISO form. */
export const publishBridge = {
  'publish:status': call<(project: Folder | null) => OrFailure<PublishStatus>>({ tab: true }),
  /** Opens the browser, and answers when the person has come back, or not. */
  'publish:connect': call<(platform: PublishPlatform) => OrFailure<{ connected: boolean; timedOut?: true }>>({
    tab: true,
  }),
  'publish:cancelConnect': call<() => void>({ tab: true }),
  'publish:disconnect': call<(platform: PublishPlatform) => OrFailure<{ connected: false }>>({ tab: true }),

  // One post
  'publish:draftDetails': call<(project: Folder) => OrFailure<{ title: string; description: string; tags: string[] }>>({
    tab: true,
  }),
  'publish:lastForm': call<(project: Folder, platform: PublishPlatform) => PublishForm | null>({ tab: true }),
  'publish:nextSlot': call<(after: string) => OrFailure<{ scheduled_at: string }> | null>({ tab: true }),
  /** Asks the person in a question of the main process before anything leaves. */
  'publish:publish': call<(project: Folder, form: PublishForm, platform: PublishPlatform) => OrFailure<PublishRun>>({
    tab: true,
  }),
  'publish:progress': event<PublishProgress>({ tab: true }),
  'publish:cancel': call<(project: Folder) => void>({ tab: true }),

  // The calendar
  'publish:jobs': call<(start: string, end: string) => OrFailure<PublishJob[]>>({ tab: true }),
  /** Posts that did not go out, and that nobody has looked at. */
  'publish:notices': call<() => OrFailure<PublishJob[]>>({ tab: true }),
  'publish:acknowledge': call<(jobId: string) => OrFailure<object>>({ tab: true }),
  'publish:editJob': call<(jobId: string, changes: Partial<PublishForm>) => OrFailure<PublishJob>>({ tab: true }),
  'publish:cancelJob': call<(jobId: string) => OrFailure<object>>({ tab: true }),
  'publish:deleteJob': call<(jobId: string) => OrFailure<object>>({ tab: true }),

  // How posts do
  'publish:stats': call<(jobId: string) => OrFailure<PostStats>>({ tab: true }),
  'publish:statsList': call<() => OrFailure<CountedPosts>>({ tab: true }),
  'publish:analytics': call<(jobId: string, days: number) => OrFailure<VideoInsights>>({ tab: true }),
  'publish:overview': call<(days: number) => OrFailure<Overview>>({ tab: true }),
};
