import type { WhyHere } from '@vantora/studio-contracts/exports/cloudFit.ts';
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { estimateQueue } from '../../exports/timeLeft.ts';
import type { RenderPlace } from '../../exports/useCloudChoice.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import type { PathKeyed } from '../../frame/project/renames.ts';
import { failureSentence } from '../../frame/reports.ts';
import { clearPicks, usePicks } from './picks.ts';

interface BatchJob {
  path: Folder;
  jobId?: string;
  /** Why it could not start. */
  error?: string;
  /** Why it is rendered on this computer, though the cloud was asked. */
  onMac?: WhyHere;
}

interface ExportEnd {
  how: 'done' | 'failed' | 'stopped';
  /** Why it failed, where that is known. */
  why?: string | undefined;
}

export interface Batch {
  /** Exports are still being started. */
  starting: boolean;
  count: number;
  /** They begin once the cloud has a place for them. */
  waiting: readonly Folder[];
  jobs: BatchJob[];
  /** How each export of the app has ended since the batch began, by its id: it may end before its start has answered. */
  ends: Record<string, ExportEnd>;
  /** Where the films are saved, as people name it. */
  folder: string | undefined;
  doneAt: Epoch | null;
}

/** The exports that were started together, until the person has seen how they ended. */
export const useBatch = create<{ batch: Batch | null }>(() => ({ batch: null }));

const change = (by: (batch: Batch) => Partial<Batch>) =>
  useBatch.setState(({ batch }) => ({ batch: batch && { ...batch, ...by(batch) } }));

let unfollow: (() => void) | undefined;
let isStopped = false;

/** So many films are in the cloud at once. */
const MOST_IN_CLOUD = 3;

/** Exports what is picked, in the order in which it is listed. */
export async function exportPicked(
  order: readonly Folder[],
  folder: string | undefined,
  place: RenderPlace = 'mac',
): Promise<void> {
  const { picked } = usePicks.getState();
  const paths = order.filter((path) => picked.includes(path));
  if (paths.length === 0) return;
  dismissBatch();
  isStopped = false;
  clearPicks();
  const own: Batch = {
    ...{ starting: true, count: paths.length, jobs: [], ends: {}, folder, doneAt: null },
    waiting: place === 'cloud' ? paths : [],
  };
  useBatch.setState({ batch: own });
  unfollow = follow();
  tellEnd();
  const stop = unfollow;
  for (const path of paths) {
    if (place === 'cloud') await cloudHasRoom();
    if (isStopped) break;
    if (unfollow !== stop) return;
    const job = await desktop.renders
      .exportProject(path, place)
      .catch((failure: unknown) => ({ path, error: failureSentence(failure) }));
    // Dismissed meanwhile, and perhaps followed by another batch.
    if (unfollow !== stop) return;
    // Its folder may have moved while it waited.
    const rest = (waiting: Batch['waiting']) => waiting.filter((one) => one !== path && one !== job.path);
    change(({ jobs, waiting }) => ({ jobs: [...jobs, job], waiting: rest(waiting) }));
    if (isStopped) await cancel(job);
  }
  change(() => ({ starting: false, waiting: [] }));
}

const inCloud = (batch: Batch) => batch.jobs.filter((job) => !job.onMac && !endOf(batch, job)).length;

/** Done once another film may go to the cloud, and when nobody waits for that any more. */
function cloudHasRoom(): Promise<void> {
  return new Promise((settle) => {
    const look = ({ batch }: { batch: Batch | null }) => {
      if (batch && !isStopped && inCloud(batch) >= MOST_IN_CLOUD) return;
      stop();
      settle();
    };
    const stop = useBatch.subscribe(look);
    look(useBatch.getState());
  });
}

/** The batch still finds its films when a project's folder has moved. */
export const batchByPath: PathKeyed = {
  move: (from, { path }) =>
    change(({ jobs, waiting }) => ({
      jobs: jobs.map((job) => (job.path === from ? { ...job, path } : job)),
      waiting: waiting.map((one) => (one === from ? path : one)),
    })),
};

/** Whoever is elsewhere by then is told by the app. */
function tellEnd() {
  const stop = useBatch.subscribe(({ batch }) => {
    const now = batch && summary(batch);
    if (now?.hasEnded === false) return;
    stop();
    if (now && !isStopped) desktop.renders.batchEnded(now.done, now.failed);
  });
}

export function dismissBatch(): void {
  unfollow?.();
  unfollow = undefined;
  useBatch.setState({ batch: null });
}

/** Ends all that has not ended: the whole batch stands in the line, not only the film that is being made. */
export async function stopBatch(): Promise<void> {
  isStopped = true;
  // Whoever waits for the cloud hears of it.
  change(() => ({ waiting: [] }));
  const { batch } = useBatch.getState();
  if (!batch) return;
  // The last first, or each would begin as soon as the one before it is gone.
  const open = batch.jobs.filter(({ jobId }) => jobId && !batch.ends[jobId]).toReversed();
  const answers = [];
  for (const job of open) answers.push(await cancel(job));
  if (answers.includes(false)) {
    noticeChannel('home').showNotice('Could not cancel the render. It is still running.', 'error');
  }
}

/** Answers whether it no longer runs. */
async function cancel({ jobId, path }: BatchJob): Promise<boolean> {
  if (!jobId) return true;
  try {
    await desktop.renders.cancel(path, jobId);
    return true;
  } catch {
    // It may have ended by itself.
    const now = await desktop.renders.current(path).catch(() => null);
    return now !== null && !now.line.some((entry) => entry.jobId === jobId);
  }
}

function follow(): () => void {
  const lines = new Map<Folder, RenderEntry[]>();
  const stops = [
    desktop.renders.onEnded(({ cancelled, complete, error, id }) => {
      const how = complete ? 'done' : cancelled ? 'stopped' : 'failed';
      change(({ ends }) => ({ ends: { ...ends, [id]: { how, why: error } } }));
    }),
    desktop.renders.onLine(({ line, projectPath }) => {
      lines.set(projectPath, line);
      const entries = [...lines.values()].flat().toSorted((one, other) => (one.place ?? 0) - (other.place ?? 0));
      change(() => ({ doneAt: estimateQueue(entries, Date.now()).doneAt }));
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

const endOf = ({ ends }: Batch, { error, jobId }: BatchJob): ExportEnd | undefined =>
  error === undefined ? ends[jobId!] : { how: 'failed', why: error };

export function summary(batch: Batch) {
  const { count, jobs, starting } = batch;
  const ended = (how: ExportEnd['how']) => jobs.filter((job) => endOf(batch, job)?.how === how);
  const done = ended('done');
  const failed = ended('failed');
  return {
    done: done.length,
    total: count,
    failed: failed.length,
    reasons: failed.flatMap((job) => endOf(batch, job)?.why ?? []),
    lastDone: done.at(-1)?.path,
    hasEnded: !starting && jobs.every((job) => endOf(batch, job)),
  };
}

/** From 1: where a project stands that waits for the cloud. */
export function useBatchPlace(project: Folder): number | undefined {
  return useBatch(({ batch }) => {
    const at = batch?.waiting.indexOf(project) ?? -1;
    return at < 0 ? undefined : at + 1;
  });
}

/** Why a project's film was not made, once the batch has ended; empty when nobody knows. */
export function useBatchFailure(project: Folder): string | undefined {
  return useBatch(({ batch }) => {
    const job = batch?.jobs.find(({ path }) => path === project);
    const end = batch && job && endOf(batch, job);
    return end?.how === 'failed' && summary(batch!).hasEnded ? (end.why ?? '') : undefined;
  });
}
