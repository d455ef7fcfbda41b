/*
 * Keeps the exports that wait or run in one array, `line`, and the finished ones in `ended`.
 * `start` adds a job and calls `beginNext`, which hands it to `perform` as soon as it may run;
 * `finish` then moves it to `ended` and calls `beginNext` again. A job's `queued` flag alone tells
 * waiting from running, so it has to change together with the line. Each change of the line is
 * published as a whole, built by `entryOf`, and those who watch a job are told as well.
 */
import type { FailedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { RenderEntry, RenderState } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { stageAt, stageOf } from '@vantora/studio-contracts/exports/renderStages.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { lastFontLoss } from '@vantora/studio-server/fonts/fontLoss.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { track } from '@vantora/system/reports/track.ts';
import { admitWhile } from '@vantora/projects/projectHolds.ts';
import { randomUUID } from 'node:crypto';
import { diskFacts, exportShape, saveWaitBucket } from './exportFacts.ts';
import { failedExport, type FailureParts } from './failedExport.ts';
import { RenderFailed } from './renderFailed.ts';
import type { RenderJob, RenderParts } from './renderJob.ts';
import type { RenderOrder } from './renderOrder.ts';
import { saveRenderLog } from './renderLog.ts';
import { findShortage } from './room.ts';
import { runRender, type SavedFilm } from './runRender.ts';

const publishEveryMs = 250;
/**
 * Beyond this number the oldest ends are dropped, and their state, failure and log can no longer
 * be asked for.
 */
const endedKept = 200;
/** A font that a film's preview missed so lately may be why it was not exported. */
const fontLossMs = 10 * 60_000;

export interface RenderEnd extends Partial<SavedFilm> {
  job: RenderJob;
  status: 'complete' | 'failed' | 'cancelled';
  failed?: FailedExport;
}

export interface RendersParts extends RenderParts, FailureParts {
  publish: (line: RenderEntry[]) => void;
  onEnd: (end: RenderEnd) => void;
  /** The app's, for logs. */
  version: string;
}

/** All exports of this computer wait in one line: a second encoder would only slow both down. Those in the cloud wait for none. */
export function createRenders(parts: RendersParts) {
  /** In the order in which they begin. */
  const line: RenderJob[] = [];
  // A Map keeps the order of insertion, so the first key is the export that ended longest ago.
  const ended = new Map<string, RenderEnd>();
  const hearers = new Map<string, Set<() => void>>();
  let timer: NodeJS.Timeout | undefined;
  // One promise for each export that has begun and not yet settled; `cancelAll` waits for them.
  const working = new Set<Promise<void>>();

  function publishNow() {
    // A publish that is still due would only repeat this one.
    clearTimeout(timer);
    timer = undefined;
    parts.publish(line.map(entryOf));
    for (const { id } of line) hearers.get(id)?.forEach((hear) => hear());
  }
  /** Progress comes with every frame; pages hear of it a few times a second. */
  function publishSoon() {
    // The first call sets the timer and later ones join it, so a steady stream of calls cannot put
    // the publish off.
    timer ??= setTimeout(publishNow, publishEveryMs);
  }

  // Starts all that may start, one with each call of itself, and publishes once when none is left.
  // With a local export running and a local and a cloud one waiting, the cloud one begins, the
  // next call finds nothing, and the line is published.
  function beginNext() {
    const isBusy = line.some(({ queued, cloud }) => !queued && !cloud);
    const next = line.find(({ queued, cloud }) => queued && (cloud || !isBusy));
    if (!next) return publishNow();
    // Has to change before the call below, which would otherwise pick the same job again.
    next.queued = false;
    // Counted anew from here, so the time spent waiting is not part of `took_ms`.
    next.startedAt = next.stageSince = Date.now();
    const watch = setInterval(publishSoon, publishEveryMs);
    const work: Promise<void> = perform(next).then((end) => {
      clearInterval(watch);
      // `work` can be named here because a promise's callback runs only after the statement that
      // creates it.
      working.delete(work);
      finish(end);
    });
    working.add(work);
    beginNext();
  }

  async function perform(job: RenderJob): Promise<RenderEnd> {
    try {
      // Its folder is renamed when the film is made.
      const saved = await admitWhile(job.options.project.dir, () => runRender(job, parts));
      job.state = { ...job.state, status: 'complete', progress: 100 };
      return { job, status: 'complete', ...saved };
    } catch (failure) {
      // A cloud export whose tool failed counts as failed even after a cancel. A plain "cancelled"
      // would carry no failure record, and with it would go the word that a cloud render is still
      // pending.
      const mayGoOn = job.cloud && failure instanceof RenderFailed && failure.facts.kind === 'cli';
      if (job.stop.signal.aborted && !mayGoOn) return cancelled(job);
      return { job, status: 'failed', failed: await failedExport(job, failure, parts) };
    }
  }

  function cancelled(job: RenderJob): RenderEnd {
    job.state = { ...job.state, status: 'cancelled' };
    return { job, status: 'cancelled' };
  }

  // Reached once for each job: from `beginNext` when its work has settled, or from `cancel` when
  // it never began.
  function finish(end: RenderEnd) {
    const { job, status } = end;
    // The job must still be in the line, since an index of -1 would take out the last one instead.
    // It leaves before `beginNext`, which would otherwise still find the disk's encoder busy.
    line.splice(line.indexOf(job), 1);
    ended.set(job.id, end);
    for (const oldest of ended.keys()) {
      if (ended.size <= endedKept) break;
      ended.delete(oldest);
    }
    beginNext();
    // `publishNow` reaches only watchers of jobs in the line. This one has left it, so its
    // watchers get their last call here.
    hearers.get(job.id)?.forEach((hear) => hear());
    const { fpsSource, rendersInLine, destination } = job.options.asked ?? {};
    track('desktop_export_ended', {
      fps_source: fpsSource,
      renders_in_line: rendersInLine,
      destination,
      outcome: status,
      entry: job.options.entry,
      format: job.options.format,
      target: job.cloud ? 'cloud' : 'local',
      took_ms: Date.now() - job.startedAt,
      ...exportShape(job),
      ...diskFacts(job),
      ...(end.saveMs !== undefined && { save_wait: saveWaitBucket(end.saveMs / 1000) }),
      ...(status === 'failed' && lastFontLoss(fontLossMs)),
      ...(status === 'cancelled' && { stage: stageAt(job.state.progress).key, stopped_by: job.stoppedBy ?? 'person' }),
    });
    parts.onEnd(end);
  }

  const waiting = () => line.filter(({ queued }) => queued);
  const jobOf = (id: string) => line.find((job) => job.id === id) ?? ended.get(id)?.job;
  const isOf = (project: Folder) => (job: RenderJob) => pathKey(job.options.project.dir) === pathKey(project);

  // True means that the export was still in the line, not that it has ended. A waiting one ends
  // within this call; a running one is only told to stop and ends when its work settles.
  function cancel(id: string, stoppedBy = 'person'): boolean {
    const job = line.find((one) => one.id === id);
    if (!job) return false;
    job.stoppedBy = stoppedBy;
    job.stop.abort(new Error('The export was cancelled.'));
    if (job.queued) finish(cancelled(job));
    return true;
  }

  return {
    start(order: RenderOrder): string {
      const id = randomUUID();
      const now = Date.now();
      line.push({
        ...order,
        id,
        queued: true,
        step: 'disk',
        startedAt: now,
        stageSince: now,
        stageKey: 'prepare',
        stop: new AbortController(),
        state: { status: 'rendering', progress: 0, stage: stageOf('prepare').label },
        log: {
          video: order.name,
          info: { ...order.settings, film: order.film },
          project: order.options.project.dir,
          secrets: [],
          startedAt: now,
          stdout: '',
          stderr: '',
        },
      });
      beginNext();
      return id;
    },
    entries: () => line.map(entryOf),
    isRendering: (project: Folder) => line.some((job) => !job.queued && isOf(project)(job)),
    /** The project was thrown away. */
    drop(project: Folder): void {
      // `filter` gives a new array, so `cancel` can shorten the line meanwhile without a job being
      // skipped.
      for (const { id } of line.filter(isOf(project))) cancel(id, 'project_gone');
    },
    /** What waits for a project is rendered from where it lies now, and what has failed there is told of it still. */
    moved(from: Folder, to: Folder): void {
      for (const job of line.filter(isOf(from))) {
        job.options.project = { ...job.options.project, dir: to };
        job.log.project = to; // its name and place are kept out of what others read
      }
      for (const { failed } of ended.values())
        if (failed && pathKey(failed.projectPath) === pathKey(from)) failed.projectPath = to;
      publishNow();
    },
    // Counts the waiting exports too.
    running: () => line.length,
    /** The projects of those that end with the app. */
    atStake: (): Folder[] => line.filter(({ isOrdered }) => !isOrdered).map(({ options }) => options.project.dir),

    /** To this place among those that wait. False for an export that does not wait. */
    move(id: string, toIndex: number): boolean {
      const at = line.findIndex((job) => job.id === id);
      if (!line[at]?.queued) return false;
      // Taken out first, so `toIndex` counts among the others that wait. With A running and B and
      // C waiting, C moved to 0 finds B there and goes before it: A, C, B. An index past the last
      // one puts it at the end.
      const [job] = line.splice(at, 1);
      const displaced = waiting()[toIndex];
      line.splice(displaced ? line.indexOf(displaced) : line.length, 0, job!);
      publishNow();
      return true;
    },

    cancel,
    /** Settles when no process of theirs is left. */
    async cancelAll(stoppedBy: string): Promise<void> {
      // Goes over a copy, as `cancel` shortens the line. Nothing is awaited in the loop, so all
      // that wait are gone before a running export can settle and let one begin.
      for (const { id } of line.toReversed()) cancel(id, stoppedBy);
      await Promise.all(working);
    },

    stateOf: (id: string): RenderState | undefined => jobOf(id)?.state,
    endOf: (id: string) => ended.get(id),
    /** Heard after each change, the last time when it has ended. */
    watch(id: string, hear: () => void): () => void {
      const own = hearers.get(id) ?? new Set();
      hearers.set(id, own.add(hear));
      return () => {
        own.delete(hear);
        if (!own.size) hearers.delete(id);
      };
    },

    failures: () => [...ended.values()].flatMap(({ failed }) => failed ?? []),
    forget(id: string): void {
      // Complete and cancelled exports stay until newer ones push them out.
      if (ended.get(id)?.status === 'failed') ended.delete(id);
    },

    /** A refusal for room against what is free now; null once it no longer stands. */
    async refusalOf(id: string) {
      // The room is measured again at each call, but `folderRefused` is repeated as it was
      // recorded. An unknown id gives null and false.
      const end = ended.get(id);
      const stands = end?.failed?.refusal && end.job.places;
      return {
        refusal: stands ? ((await findShortage(stands)) ?? null) : null,
        folderRefused: end?.failed?.folderRefused ?? false,
      };
    },

    async saveLog(id: string, folder: Folder): Promise<string> {
      const end = ended.get(id);
      if (end?.status !== 'failed') throw new Refusal("This export's log is gone. Export again to get a new one.");
      return saveRenderLog(end.job.log, folder, parts.version);
    },
  };

  // Reading an entry also changes the job: when its progress has passed into another stage,
  // `stageSince` starts again. It therefore marks when the new stage was first noticed.
  function entryOf(job: RenderJob): RenderEntry {
    const { film, size, id, label, options, queued, settings, startedAt, state } = job;
    const stage = stageAt(state.progress).key;
    if (stage !== job.stageKey) job.stageSince = Date.now();
    job.stageKey = stage;
    // Rounded up, so a part of a frame counts as one: 2 seconds at 30/1 give 60, and 2.01 seconds
    // give 61. Without a length the entry has no `frames`.
    const frames = film.seconds ? Math.ceil((film.seconds * options.fps.num) / options.fps.den) : undefined;
    return {
      jobId: id,
      projectPath: options.project.dir,
      label,
      settings,
      cloud: job.cloud === true,
      queued,
      ...(queued && { place: waiting().indexOf(job) + 1 }),
      stage: state.stage ?? '',
      stageSince: job.stageSince,
      progress: state.progress,
      ...(frames && { frames }),
      startedAt,
      frameWeight: (size.width * size.height) / (1920 * 1080),
    };
  }
}

export type Renders = ReturnType<typeof createRenders>;
