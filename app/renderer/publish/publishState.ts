/*
 * Works out how publishing stands for one project, as pure functions over a single state record.
 * Progress told by the main process, a status read and the form sent last each go through a
 * `with…` function that returns a new state and leaves the old one as it was. The screen is not
 * stored: it is derived from status, progress, error and the dismissed flag, so a change to one of
 * these can change the screen. On the way out, the form of the chosen platform is turned into the
 * record that is sent, with local times turned into instants.
 */
import type { PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import { stageOf } from '@vantora/studio-contracts/publish/jobStage.ts';
import { publishFailureView, type PublishFailureView } from '@vantora/studio-contracts/publish/publishFailureView.ts';
import type {
  PublishFailure,
  PublishJob,
  PublishPlatform,
  PublishProgress,
  PublishStatus,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** What every post has. `scheduledAt`: a local date and time as fields write it; null: now. */
interface PostTimes {
  /**
   * Undefined leaves the cover out of what is sent; 0 is a real choice, the first moment of the
   * film.
   */
  coverAt?: Seconds | undefined;
  scheduledAt: string | null;
}

export interface YoutubeForm extends PostTimes {
  title: string;
  description: string;
  tags: string[];
  visibility: 'public' | 'unlisted' | 'private';
  /** Null: not answered. */
  madeForKids: boolean | null;
}

export interface InstagramForm extends PostTimes {
  caption: string;
  shareToFeed: boolean;
}

export interface LinkedinForm extends PostTimes {
  text: string;
  visibility: 'PUBLIC' | 'CONNECTIONS' | null;
}

export interface PublishState {
  /**
   * Null until a status has been read; until then the panel shows 'loading', unless progress or a
   * failure says more.
   */
  status: PublishStatus | null;
  platform: PublishPlatform;
  youtube: YoutubeForm;
  instagram: InstagramForm;
  linkedin: LinkedinForm;
  /** What a person has written is never replaced by a draft. */
  touched: Partial<Record<'title' | 'description' | 'tags', true>>;
  /** The chapters have been added to the description. */
  hasChapters: boolean;
  /**
   * Only the stage is certain. While this is set, its job counts and the last job in `status` is
   * not looked at.
   */
  progress: (Partial<PublishProgress> & Pick<PublishProgress, 'stage'>) | null;
  /** `read`: also of a sign-in that could not begin. */
  error: { failure: PublishFailure; from: 'read' | 'press' } | null;
  connect: 'idle' | 'connecting' | 'timed_out';
  /**
   * Set by a press and cleared by its answer, by told progress or by a status with a run under
   * way. A press that finds it cleared after its own status read stops there.
   */
  submitting: boolean;
  /** A press has found what is missing: the fields say it. */
  attempted: boolean;
  /** The last result is put away. */
  dismissed: boolean;
  disconnectFailed: boolean;
  /** The service has refused the time that was chosen. */
  timeRefused: string | null;
  /** What was sent last is in the forms. */
  isSeeded: boolean;
}

/**
 * The name fills the YouTube title and the LinkedIn text, while the Instagram caption starts
 * empty. Visibility for LinkedIn and the question about children start as null, so that no answer
 * is assumed.
 */
export const freshState = (name = ''): PublishState => ({
  status: null,
  platform: 'youtube',
  youtube: { title: name, description: '', tags: [], visibility: 'public', madeForKids: null, scheduledAt: null },
  instagram: { caption: '', shareToFeed: true, scheduledAt: null },
  linkedin: { text: name, visibility: null, scheduledAt: null },
  touched: {},
  hasChapters: false,
  progress: null,
  error: null,
  connect: 'idle',
  submitting: false,
  attempted: false,
  dismissed: false,
  disconnectFailed: false,
  timeRefused: null,
  isSeeded: false,
});

/**
 * YouTube has a field of its own in the status; the other platforms share a record keyed by
 * platform. Undefined before the first status, and for a platform without an entry.
 */
export const connectionOf = ({ platform, status }: Pick<PublishState, 'platform' | 'status'>) =>
  platform === 'youtube' ? status?.connection : status?.connections?.[platform];

export const lastJobOf = ({ platform, status }: Pick<PublishState, 'platform' | 'status'>): PublishJob | undefined =>
  platform === 'youtube' ? status?.lastJob : status?.lastJobs?.[platform];

/**
 * Status 0 stands for no answer at all. So 0 and 503 may pass by themselves, while 401 or 422 will
 * not.
 */
export const isTransient = ({ status }: Pick<PublishFailure, 'status'>) => status === 0 || status >= 500;

type Way = 'uploading' | 'screening' | 'posting';
export type PublishView =
  | ('loading' | 'connect' | 'connecting' | 'signin_timed_out' | 'form' | 'published' | 'scheduled')
  | Way
  | PublishFailureView;

/**
 * Narrows any stage to the three that mean a post is under way; ended stages and undefined give
 * undefined.
 */
const wayOf = (stage: string | undefined): Way | undefined =>
  stage === 'uploading' || stage === 'screening' || stage === 'posting' ? stage : undefined;

export interface FailureFacts {
  code: string;
  status: number;
  job?: PublishJob | undefined;
}

/**
 * Codes that only a new sign-in can settle, so they lead to 'reconnect' or 'connect' and not to a
 * general failure screen.
 */
const needsConnection = new Set(['not_connected', 'account_changed', 'auth_revoked', 'missing_scope']);

/** What went wrong last, as far as it is still in view. */
export function failureOf(state: PublishState): FailureFacts | undefined {
  const { error, progress } = state;
  // The sources have a rank: a stored error first, then failed progress, then the last job.
  if (error) return { code: error.failure.error_code, status: error.failure.status, job: error.failure.job };
  // Progress without a status of its own counts as 422, which isTransient takes as lasting.
  if (progress?.stage === 'failed')
    return { code: progress.error_code ?? 'failed', status: progress.status ?? 422, job: progress.job };
  // Progress without a job gives undefined here on purpose of the order: an older job must not
  // speak for the current run.
  const job = progress ? progress.job : lastJobOf(state);
  if (!job || stageOf(job) !== 'failed') return undefined;
  // A job without an error code lends its own status as the code.
  return { code: job.error_code ?? job.status, status: 422, job };
}

/** Which screen the panel shows. The first rule that holds decides. */
export function publishView(state: PublishState): PublishView {
  const { connect, dismissed, error, platform, progress, status } = state;
  // Progress goes before the status, which may be older. A run known only from the status still
  // shows its stage.
  const under = wayOf((progress ?? status?.publishing)?.stage);
  // An error covers a run, so that the failure is seen and not the upload.
  if (under && !error) return under;
  const failure = failureOf(state);
  const isConnected = connectionOf(state)?.connected === true;
  // The result of a post just made stays in view even when that post has used up the day.
  const hasResult = progress !== null && !dismissed;
  if (platform === 'youtube' && status?.quota_full && !status.features?.schedule && !hasResult) return 'day_full';
  // Tested before `dismissed`, so a missing connection shows 'connect' even after the result was
  // put away. With a connection in the status, the same code goes on to 'reconnect' below.
  if (failure && needsConnection.has(failure.code) && status && !isConnected && failure.code === 'not_connected')
    return 'connect';
  // Stands before 'loading' and the sign-in screens. With status 0 and no job, the failure shows
  // even when no status was ever read.
  if (failure && error && isTransient(failure) && !failure.job) return publishFailureView(failure);
  if (!status && !progress) return failure ? publishFailureView(failure) : 'loading';
  if (connect === 'connecting') return 'connecting';
  if (connect === 'timed_out') return 'signin_timed_out';
  if (!dismissed && failure && needsConnection.has(failure.code)) return 'reconnect';
  // The connection is settled before `dismissed` is asked: without one there is no form to go back
  // to.
  if (status && !isConnected) return failure?.code === 'channel_not_found' ? 'no_channel' : 'connect';
  if (dismissed) return 'form';
  const job = progress ? progress.job : lastJobOf(state);
  // Progress that is done decides by itself; a job that is done decides only when nothing has
  // failed.
  if (progress?.stage === 'done' || (!failure && job && stageOf(job) === 'done')) return 'published';
  if (!failure && job && stageOf(job) === 'scheduled') return 'scheduled';
  // Called off by the person, or taken down since: nothing went wrong.
  if (job?.status === 'canceled' || job?.status === 'deleted') return 'form';
  // Comes after the canceled and deleted jobs, which may count as failed by their stage but should
  // lead back to the form.
  if (failure) return publishFailureView(failure);
  return (job && wayOf(stageOf(job))) ?? 'form';
}

/** A post that has ended takes its own answers with it; what tells of the film stays. */
function clearAnswers(state: PublishState, platform: PublishPlatform): Partial<PublishState> {
  // The answer about children, the LinkedIn visibility and the Instagram caption go too; title,
  // description, tags and the LinkedIn text stay.
  const times = { scheduledAt: null, coverAt: undefined };
  if (platform === 'youtube') return { youtube: { ...state.youtube, ...times, madeForKids: null } };
  if (platform === 'instagram') return { instagram: { ...state.instagram, ...times, caption: '' } };
  return { linkedin: { ...state.linkedin, ...times, visibility: null } };
}

/**
 * Takes the run out of the status. If it stayed, publishView would fall back to it once progress
 * is null and go on showing 'uploading' for a post that has ended.
 */
const withoutRun = (status: PublishStatus | null): PublishStatus | null => {
  if (!status) return null;
  const { publishing: _ended, ...rest } = status;
  return rest;
};

/**
 * The whole connection record is replaced, so the channel's title and the expiry go with it. Other
 * platforms keep theirs.
 */
export const withoutConnection = (status: PublishStatus, platform: PublishPlatform): PublishStatus =>
  platform === 'youtube'
    ? { ...status, connection: { connected: false } }
    : { ...status, connections: { ...status.connections, [platform]: { connected: false } } };

const endStages = new Set(['done', 'scheduled', 'failed']);

export const timeCodes: ReadonlySet<string | undefined> = new Set([
  ...['invalid_scheduled_at', 'schedule_too_soon', 'schedule_too_far', 'connection_expires'],
]);

export function withProgress(state: PublishState, told: PublishProgress): PublishState {
  const { error_code: code, platform } = told;
  // Word of a post settles the press, clears an old error, brings a dismissed panel back and turns
  // it to the platform of that post.
  const calm = { submitting: false, dismissed: false, error: null, platform };
  // A refused time is put right in the form, so this is no failure screen. The spread of `form`
  // must come after `calm`, whose `dismissed: false` it overrides.
  if (timeCodes.has(code)) {
    const form = { dismissed: true, attempted: true, timeRefused: code! };
    return { ...state, ...calm, ...form, progress: null, status: withoutRun(state.status) };
  }
  if (code === 'cancelled') return { ...state, ...calm, progress: null, status: withoutRun(state.status) };
  // The job already under way takes the place of the refused one. Progress is replaced, not
  // merged, so the refusal's code does not cling to it.
  if (code === 'already_in_progress' && told.job)
    return { ...state, ...calm, progress: { stage: stageOf(told.job), job: told.job, platform } };
  // New facts are merged into a run that is still going, and each message may carry just a part.
  // After an ended run the merge starts empty: otherwise 'failed' with code 'offline', followed by
  // 'uploading', would keep the old code.
  const before = state.progress && !endStages.has(state.progress.stage) ? state.progress : undefined;
  const progress = { ...before, ...told };
  // Failed posts keep their answers, so the same form can be sent again.
  const hasCome = told.stage === 'done' || told.stage === 'scheduled';
  return {
    ...state,
    ...calm,
    progress,
    status: endStages.has(told.stage) ? withoutRun(state.status) : state.status,
    ...(hasCome && clearAnswers(state, platform)),
  };
}

/** What only an export of the project as it is now puts right. */
export const exportCodes = ['no_export', 'export_stale', 'export_not_mp4', 'video_unreadable', 'file_missing'] as const;

/**
 * Decides whether a good status answer makes a stored error obsolete. An error from a read ends
 * with any such answer, and a run under way ends every error.
 */
function isOver({ failure, from }: NonNullable<PublishState['error']>, now: PublishStatus): boolean {
  const { error_code: code, job, status } = failure;
  if (from === 'read' || now.publishing) return true;
  // Errors about the export stay until the status gives a length in seconds.
  if (exportCodes.some((one) => one === code)) return now.seconds !== undefined;
  // The service answers again.
  return !job && ['offline', 'server_error'].includes(publishFailureView({ code, status }));
}

/** What the main process knows now, beside what the person has written. */
export function withStatus(state: PublishState, status: PublishStatus): PublishState {
  const { publishing } = status;
  // A platform that is no longer offered falls back to YouTube, but a running post decides the
  // platform whatever is offered.
  const offered = status.offered.includes(state.platform) ? state.platform : 'youtube';
  const platform = publishing ? (publishing.platform ?? 'youtube') : offered;
  const next = { ...state, status, platform, error: state.error && isOver(state.error, status) ? null : state.error };
  const { progress } = state;
  const hasEndedHere = progress !== null && endStages.has(progress.stage);
  if (publishing) {
    // As in withProgress, an ended run hands nothing on to the next one.
    const before = hasEndedHere ? null : progress;
    return { ...next, progress: { ...before, ...publishing }, dismissed: false, submitting: false };
  }
  // Ended unseen: the last job tells how.
  if (!hasEndedHere) return { ...next, progress: null };
  // A scheduled result makes way as soon as the status has a last job, whose stage may have moved
  // on since. Results that are done or failed stay until they are put away.
  const isKnown = progress.stage === 'scheduled' && lastJobOf(next) !== undefined;
  return isKnown ? { ...next, progress: null } : next;
}

/** What was sent last comes back after a new start; what belongs to one post only while that post is not out. */
export function withLastForm(state: PublishState, platform: PublishPlatform, last: PublishForm): PublishState {
  // The post counts as out when the last job on that platform bears the same title. Cover, time,
  // caption and LinkedIn visibility then stay as they are in the state.
  const isOut = lastJobOf({ platform, status: state.status })?.title === last.title;
  // A missing time becomes NaN, and NaN is greater than nothing, so a missing, unreadable or past
  // time all end as null.
  const at = last.scheduled_at === undefined ? Number.NaN : Date.parse(last.scheduled_at);
  const times = !isOut && {
    coverAt: last.thumbnail_at_seconds,
    scheduledAt: at > Date.now() ? localText(new Date(at)) : null,
  };
  if (platform === 'instagram') {
    const caption = !isOut && { caption: last.title };
    return {
      ...state,
      instagram: { ...state.instagram, ...times, ...caption, shareToFeed: last.share_to_feed ?? true },
    };
  }
  if (platform === 'linkedin') {
    const visibility = !isOut && last.visibility && { visibility: last.visibility };
    return { ...state, linkedin: { ...state.linkedin, ...times, text: last.title, ...visibility } };
  }
  // The touched marks guard the three text fields. Visibility has no mark and takes the last value
  // sent, if there is one.
  const { touched, youtube } = state;
  return {
    ...state,
    youtube: {
      ...{ ...youtube, ...times, visibility: last.privacy_status ?? youtube.visibility },
      ...(!touched.title && last.title && { title: last.title }),
      ...(!touched.description && { description: last.description ?? '' }),
      ...(!touched.tags && { tags: last.tags ?? [] }),
    },
  };
}

/** The form that is sent; the main process checks it anew. */
export function formOf(state: PublishState): PublishForm {
  // The cover is compared with undefined, not tested for truth, so second 0 is sent. A chosen time
  // that names no instant still leaves its field present, because leaving it out would mean to
  // post now.
  const { coverAt, scheduledAt } = state[state.platform];
  const shared = {
    ...(coverAt !== undefined && { thumbnail_at_seconds: coverAt }),
    ...(scheduledAt !== null && { scheduled_at: instantOf(scheduledAt) ?? '' }),
  };
  if (state.platform === 'instagram') {
    const { caption, shareToFeed } = state.instagram;
    return { title: caption, share_to_feed: shareToFeed, ...shared };
  }
  if (state.platform === 'linkedin') {
    const { text, visibility } = state.linkedin;
    return { title: text, ...(visibility && { visibility }), ...shared };
  }
  const { description, madeForKids, tags, title, visibility } = state.youtube;
  // Left out while unanswered, so that null is not mistaken for false.
  const answered = madeForKids !== null && { made_for_kids: madeForKids };
  return { title: title.trim(), description, tags, privacy_status: visibility, ...answered, ...shared };
}

/** Nothing for a time that the clocks skip, or that is none. */
export function instantOf(local: string): string | undefined {
  // Reading the date back finds the gap: on a night when clocks jump from 02:00 to 03:00, '02:30'
  // becomes 03:30 and no longer matches. The first 16 characters reach to the minutes, so seconds
  // in the field do not disturb the comparison.
  const date = new Date(local);
  return Number.isNaN(date.getTime()) || localText(date) !== local.slice(0, 16) ? undefined : date.toISOString();
}

/** As a field for date and time writes it. */
export function localText(date: Date): string {
  // Uses the local getters, since toISOString would give UTC. Months count from 0, hence the 1;
  // nine hours and five minutes become '09:05'.
  const two = (part: number) => String(part).padStart(2, '0');
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');
  return `${day}T${two(date.getHours())}:${two(date.getMinutes())}`;
}
