import { UNANSWERED } from '@vantora/studio-contracts/publish/publishFailureView.ts';
import type { PublishForm } from '@vantora/studio-contracts/publish/publishFields.ts';
import { hasEnded, stageOf } from '@vantora/studio-contracts/publish/jobStage.ts';
import type {
  PublishFailure,
  PublishJob,
  PublishPlatform,
  PublishProgress,
  PublishRun,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import type { ReadyExport } from '@vantora/sharing/versions/exportSource.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { failed, PublishFailed, type PublishClient } from './publishClient.ts';
import { changePublishRecord, keepForPlatform, readPublishRecord } from './publishRecord.ts';

export interface Post {
  project: Folder;
  /** As the page knows the project. */
  projectPath: Folder;
  title: string;
  platform: PublishPlatform;
  form: PublishForm;
  film: ReadyExport;
  /** Who was signed in when the person said yes. */
  owner: string | null;
}

export interface UploadSteps {
  signal: AbortSignal;
  onStep: (step: Pick<PublishProgress, 'step' | 'sent' | 'total'>) => void;
}

export interface PublishRunParts {
  /** Nothing: the account has no workspace. */
  space: () => Promise<{ id: string; client: PublishClient } | undefined>;
  /** Nothing while nobody is signed in. Fails when that cannot be told. */
  owner: () => Promise<string | null | undefined>;
  /** Brings the film to the service, unless it is there. Answers its id. */
  upload: (post: Post, spaceId: string, steps: UploadSteps) => Promise<string>;
  onProgress: (progress: PublishProgress) => void;
  /** Once for each post: why it failed, or nothing when it is out. */
  onEnd: (platform: PublishPlatform, failure?: PublishFailure) => void;
  pollMs?: number;
  now?: () => Epoch;
}

type PostPlace = Pick<Post, 'platform' | 'project'>;

interface Running {
  id: string;
  project: Folder;
  projectPath: Folder;
  platform: PublishPlatform;
  stop: AbortController;
  /** From here on the post may be out, whatever the person presses. */
  submitting: boolean;
  /** The project knows of its post, and may lie elsewhere from here on. */
  isNoted: boolean;
  job?: PublishJob;
}

const usualPollMs = 5_000;
/** An hour of looks; a computer that sleeps meanwhile uses none up. */
const mostLooks = 720;
/** The service may still be busy with an order whose answer stayed out. */
const looksForLost = 12;
const mostHeard = 50;
const mostNotFound = 3;
/** Asking again would be answered the same. */
const endsPolling = new Set([401, 403, 410]);
const dayMs = 86_400_000;

/** Brings films to the person's channels: one post at a time for each project. */
export function createPublishRuns(parts: PublishRunParts) {
  const { pollMs = usualPollMs, now = Date.now } = parts;
  const running = new Map<string, Running>();
  /** Posts whose end has been counted, also where that could not be marked. */
  const counted = new Set<string>();

  const told = ({ job, platform, projectPath }: Running): PublishRun => ({
    ...{ projectPath, platform, stage: job ? stageOf(job) : 'uploading' },
    ...(job && { job }),
  });
  const tell = (run: Running, more: Partial<PublishProgress> = {}) =>
    parts.onProgress({ runId: run.id, ...told(run), ...more });

  function fail(run: Running, { job = run.job, ...failure }: PublishFailure) {
    tell(run, { stage: 'failed', ...failure, ...(job && { job }) });
    if (failure.error_code !== 'cancelled') parts.onEnd(run.platform, { ...failure, ...(job && { job }) });
  }

  /** Runs `work` as the project's one post. It never throws: whatever happens is told. */
  async function during(run: Running, work: () => Promise<void>): Promise<void> {
    running.set(pathKey(run.project), run);
    try {
      await work();
    } catch (failure) {
      const { aborted, reason } = run.stop.signal;
      const isLost = failure instanceof PublishFailed && failure.failure.error_code === UNANSWERED;
      if (aborted && !isLost) {
        if (reason === 'cancelled') fail(run, { error_code: 'cancelled', status: 0 });
        if (reason === 'signed-out') fail(run, { error_code: 'login_required', status: 401 });
      } else if (failure instanceof PublishFailed) fail(run, failure.failure);
      else {
        noteError(failure, 'publish');
        fail(run, { error_code: 'request_failed', status: 400 });
      }
    } finally {
      running.delete(pathKey(run.project));
    }
  }

  async function keepJob({ platform, project }: PostPlace, videoId: string, job: PublishJob) {
    const last = { jobId: job.job_id, videoId, startedAt: new Date(now()).toISOString() };
    await changePublishRecord(project, (record) => ({
      ...record,
      lastJobs: keepForPlatform(record.lastJobs, platform, last),
      unanswered: keepForPlatform(record.unanswered, platform, undefined),
      heard: [...record.heard.filter((id) => id !== job.job_id), job.job_id].slice(-mostHeard),
    }));
  }

  /** The post that an earlier try has ordered without hearing of it. */
  async function findLost(client: PublishClient, { platform, project }: PostPlace): Promise<PublishJob | undefined> {
    const { heard, unanswered } = await readPublishRecord(project);
    const { [platform]: lost } = unanswered;
    if (!lost) return undefined;
    const times = [Date.parse(lost.at), now(), ...(lost.scheduledAt ? [Date.parse(lost.scheduledAt)] : [])];
    const day = (time: number) => new Date(time).toISOString();
    const jobs = await client.jobs(day(Math.min(...times) - dayMs), day(Math.max(...times) + dayMs));
    // The same film may have been posted before: that one was heard of.
    return jobs.find(
      (job) =>
        job.video_id === lost.videoId &&
        (job.platform ?? platform) === platform &&
        stageOf(job) !== 'failed' &&
        !heard.includes(job.job_id),
    );
  }

  /** Before the film is ordered anew. */
  async function settleLost(client: PublishClient, post: Post, videoId: string, { signal }: AbortController) {
    const { [post.platform]: lost } = (await readPublishRecord(post.project)).unanswered;
    if (lost?.videoId !== videoId) return undefined;
    for (;;) {
      const found = await findLost(client, post);
      if (found || now() - Date.parse(lost.at) > looksForLost * pollMs) return found;
      await wait(pollMs, undefined, { signal });
    }
  }

  async function submit(client: PublishClient, post: Post, videoId: string, run: Running): Promise<PublishJob> {
    const known = await settleLost(client, post, videoId, run.stop);
    run.stop.signal.throwIfAborted();
    if (known) return known;
    const { form, platform, project } = post;
    const order = {
      videoId,
      at: new Date(now()).toISOString(),
      ...(form.scheduled_at && { scheduledAt: form.scheduled_at }),
    };
    await changePublishRecord(project, (record) => ({
      ...record,
      unanswered: keepForPlatform(record.unanswered, platform, order),
    }));
    run.stop.signal.throwIfAborted();
    run.submitting = true;
    tell(run, { step: 'submitting' });
    const { timeZone: timezone } = Intl.DateTimeFormat().resolvedOptions();
    return client.submit(platform, { ...form, video_id: videoId, timezone }).catch(async (failure: unknown) => {
      if (!(failure instanceof PublishFailed)) throw failure;
      const { error_code: code, job, status } = failure.failure;
      if (!job && (status === 0 || status >= 500))
        throw new PublishFailed({ ...failure.failure, error_code: UNANSWERED }, failure);
      if (code === 'already_in_progress' && job) {
        if ((job.video_id ?? videoId) === videoId) return job;
        // Another film's post is not followed in the name of this one.
        failure = failed(code, status);
      }
      await changePublishRecord(project, (record) => ({
        ...record,
        unanswered: keepForPlatform(record.unanswered, platform, undefined),
      }));
      throw failure;
    });
  }

  async function follow(client: PublishClient, run: Running): Promise<void> {
    let notFound = 0;
    for (let looks = 0; run.job && !hasEnded(run.job); looks++) {
      await wait(pollMs, undefined, { signal: run.stop.signal, ref: false });
      if (looks >= mostLooks) throw failed('poll_timed_out', 504);
      const before = run.job;
      try {
        const job = await client.job(before.job_id);
        notFound = 0;
        run.stop.signal.throwIfAborted();
        run.job = job;
        if (job.status !== before.status || job.progress_pct !== before.progress_pct) tell(run);
      } catch (failure) {
        if (!(failure instanceof PublishFailed)) throw failure;
        const { error_code, status } = failure.failure;
        notFound = error_code === 'job_not_found' ? notFound + 1 : 0;
        if (endsPolling.has(status) || notFound >= mostNotFound) throw failure;
      }
    }
  }

  /** Counts it once, also over the app's lives. */
  async function countEnd(project: Folder, platform: PublishPlatform, job: PublishJob): Promise<void> {
    const { [platform]: last } = (await readPublishRecord(project)).lastJobs;
    if (last?.jobId !== job.job_id || last.reported || !hasEnded(job) || stageOf(job) === 'scheduled') return;
    if (counted.has(job.job_id)) return;
    counted.add(job.job_id);
    await changePublishRecord(project, (record) => ({
      ...record,
      lastJobs: keepForPlatform(record.lastJobs, platform, { ...last, reported: true }),
    })).catch((failure: unknown) => console.warn("[publish] the job's end was not marked:", failure));
    const failure = { error_code: job.error_code ?? job.status, status: 422, job };
    parts.onEnd(platform, stageOf(job) === 'done' ? undefined : failure);
  }

  const newRun = ({ platform, project, projectPath }: PostPlace & Pick<Post, 'projectPath'>): Running => ({
    ...{ id: randomUUID(), project, projectPath, platform, stop: new AbortController() },
    ...{ submitting: false, isNoted: false },
  });

  async function work(post: Post, run: Running): Promise<void> {
    const { form, platform, project } = post;
    const { signal } = run.stop;
    await changePublishRecord(project, (record) => ({
      ...record,
      lastForms: keepForPlatform(record.lastForms, platform, form),
    }));
    const space = await parts.space();
    signal.throwIfAborted();
    if (!space) throw failed('no_workspace', 403);
    const { client } = space;
    if (platform === 'youtube' && !form.scheduled_at && (await client.status()).quota_full)
      throw failed('quota_full', 429);
    signal.throwIfAborted();
    const videoId = await parts.upload(post, space.id, { signal, onStep: (step) => signal.aborted || tell(run, step) });
    signal.throwIfAborted();
    const owner = await parts.owner().catch((failure: unknown) => {
      console.warn('[publish] the sign-in could not be read before the submit:', (failure as Error).name);
      throw failed('offline');
    });
    if (owner === undefined || (owner !== null && post.owner !== null && owner !== post.owner))
      throw failed('login_required', 401);
    signal.throwIfAborted();
    run.job = await submit(client, post, videoId, run);
    await keepJob(post, videoId, run.job);
    run.isNoted = true;
    tell(run);
    await follow(client, run);
    await countEnd(run.project, platform, run.job);
  }

  return {
    current: (project: Folder): PublishRun | undefined => {
      const run = running.get(pathKey(project));
      return run && told(run);
    },
    start(post: Post): PublishRun & { runId: string } {
      if (running.has(pathKey(post.project))) throw failed('already_publishing', 409);
      const run = newRun(post);
      void during(run, () => work(post, run));
      return { runId: run.id, ...told(run) };
    },
    /** The last post as the service knows it now. One that is still on its way is followed again. */
    async lastJob(project: Folder, projectPath: Folder, platform: PublishPlatform, client: PublishClient) {
      const isFree = () => !running.has(pathKey(project));
      const lost = isFree() ? await findLost(client, { platform, project }).catch(() => undefined) : undefined;
      const { [platform]: last } = (await readPublishRecord(project)).lastJobs;
      const job = lost ?? (last && (await client.job(last.jobId).catch(() => undefined)));
      if (!job || !isFree()) return job;
      if (hasEnded(job) && !lost) await countEnd(project, platform, job);
      else {
        const run = { ...newRun({ platform, project, projectPath }), job, submitting: true, isNoted: !lost };
        void during(run, async () => {
          if (lost) {
            tell(run);
            await keepJob(run, lost.video_id!, lost);
            run.isNoted = true;
          }
          await follow(client, run);
          await countEnd(run.project, platform, run.job);
        });
      }
      return job;
    },
    /** What has been ordered goes out: only its upload can be called off here. */
    cancel(project: Folder): void {
      const run = running.get(pathKey(project));
      if (run && !run.submitting) run.stop.abort('cancelled');
    },
    stopAll(): void {
      for (const { stop } of running.values()) stop.abort('stopped');
    },
    /** Whoever signs out sends nothing more; a post that is out is followed again after the next sign-in. */
    signedOut(): void {
      for (const { stop } of running.values()) stop.abort('signed-out');
    },
    /** Whether a post needs its project where it is. */
    holds(project: Folder): boolean {
      const run = running.get(pathKey(project));
      return run !== undefined && !run.isNoted;
    },
    moved(from: Folder, to: Folder): void {
      const run = running.get(pathKey(from));
      if (!run) return;
      running.delete(pathKey(from));
      running.set(pathKey(to), Object.assign(run, { project: to, projectPath: to }));
    },
    isUploading: (): boolean => [...running.values()].some(({ job }) => !job),
  };
}
