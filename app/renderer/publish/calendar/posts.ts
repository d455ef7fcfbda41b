/*
 * Turns publish jobs into the posts that the calendar shows, and words what became of them.
 * postsOf runs each job through postOf, drops those that give no post and sorts the rest by need.
 * detailOf later reads the code, kind, platform and view that postOf settled, so the two must
 * agree on what those fields mean.
 */
import { stageOf } from '@vantora/studio-contracts/publish/jobStage.ts';
import { publishFailureView, type PublishFailureView } from '@vantora/studio-contracts/publish/publishFailureView.ts';
import {
  publishPlatforms,
  type PublishJob,
  type PublishPlatform,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { platformWords } from '../platforms.data.ts';

/** A post as the calendar shows it. */
export interface PublishPost {
  id: string;
  title: string;
  platform: PublishPlatform;
  kind: 'published' | 'scheduled' | 'progress' | 'held' | 'failed';
  /** Of one under way. */
  stage: 'screening' | 'posting' | null;
  /** The day that it stands on. */
  at: Epoch;
  happened: Epoch;
  link: string | null;
  visibility: string | null;
  channel: string | null;
  projectPath: Folder | null;
  acknowledged: boolean;
  accountStatus: string | null;
  code: string | null;
  view: PublishFailureView | null;
}

/**
 * A failed job with one of these codes becomes 'held' instead of 'failed', which gives it
 * different words in detailOf.
 */
const heldCodes = new Set(['screening_held', 'screening_timed_out']);
const gone = new Set(['canceled', 'deleted']);

export function postOf(job: PublishJob): PublishPost | undefined {
  const platform = publishPlatforms.find((one) => one === (job.platform ?? 'youtube'));
  // A missing time becomes NaN, as does text that Date.parse can't read. NaN > 0 is false, so the
  // search below passes over both and takes the next time in order: a job with a broken
  // calendar_at and a good published_at stands on the latter.
  const time = (text: string | undefined) => (text === undefined ? Number.NaN : Date.parse(text));
  const at = [job.calendar_at, job.published_at, job.scheduled_at, job.created_at].map(time).find((one) => one > 0);
  // An unknown platform, no usable time, or a canceled or deleted job gives no post, so callers
  // must handle undefined.
  if (!platform || at === undefined || gone.has(job.status)) return undefined;
  const stage = stageOf(job);
  const code = job.error_code ?? null;
  const isFailed = stage === 'failed';
  const kind = isFailed
    ? code !== null && heldCodes.has(code)
      ? 'held'
      : 'failed'
    : stage === 'done'
      ? 'published'
      : stage === 'scheduled'
        ? 'scheduled'
        : 'progress';
  return {
    ...{ id: job.job_id, title: job.title?.trim() || 'Untitled video', platform, kind, at, code },
    stage: kind === 'progress' ? (stage === 'screening' ? 'screening' : 'posting') : null,
    happened: kind === 'published' && job.published_at ? Date.parse(job.published_at) || at : at,
    link: job.url ?? null,
    visibility: job.visibility ?? null,
    channel: job.account_name ?? null,
    projectPath: job.projectPath ?? null,
    acknowledged: job.failure_acknowledged_at !== undefined,
    accountStatus: job.account_status ?? null,
    view: isFailed ? publishFailureView({ code: code ?? job.status, status: 422, job }) : null,
  };
}

/** The first of a day is the one that shows: what needs the person, then what is out. */
const weight: Record<PublishPost['kind'], number> = { failed: 0, held: 0, progress: 1, published: 2, scheduled: 3 };
/**
 * flatMap drops the empty arrays. Failed and held weigh the same, so they mix by time: a held post
 * at 10:00 comes before a failed one at 11:00, and both before a published one at 9:00.
 */
export const postsOf = (jobs: readonly PublishJob[]): PublishPost[] =>
  jobs.flatMap((job) => postOf(job) ?? []).sort((a, b) => weight[a.kind] - weight[b.kind] || a.at - b.at);

const notYet = new Set(['approval_required', 'feature_disabled', 'feature_unavailable']);
const views: Partial<Record<PublishFailureView, string>> = {
  day_full: 'YouTube took no more videos that day. Open the project and press Publish again.',
  too_big: 'The video is over the limit. Trim it, or export at 1080p, then publish it again.',
  reconnect: 'The channel was no longer connected. Connect it, then publish again.',
  no_channel: 'The Google account has no YouTube channel.',
  signed_out: 'You were signed out. Sign in, then publish again.',
};

/** What became of a post that is not out, in a sentence. */
export function detailOf({ code, kind, platform, view }: PublishPost): string | undefined {
  const words = platformWords[platform];
  if (kind === 'progress') return words.notOnYet;
  if (kind === 'held')
    return code === 'screening_timed_out'
      ? 'Not posted. The content check took longer than expected, and it won’t post on its own. Open the project and press Publish again.'
      : 'Not posted. Once it’s released, open the project and press Publish again.';
  if (kind !== 'failed') return undefined;
  if (view === 'rejected') return 'Didn’t pass Zentrik’s content check; nothing was posted.';
  if (view === 'restricted' && code !== null && notYet.has(code))
    return 'Publishing isn’t available for this account yet. Nothing was posted.';
  if (view === 'unknown_outcome') return words.unknownOutcome;
  return (platform === 'youtube' && view && views[view]) || words.didNotReach;
}
