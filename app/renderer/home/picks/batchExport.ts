import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { estimateQueue } from '../../exports/timeLeft.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { clearPicks, usePicks } from './picks.ts';

interface BatchJob {
  path: Folder;
  jobId?: string;
  /** Why it could not start. */
  error?: string;
}

export interface Batch {
  /** Exports are still being started. */
  starting: boolean;
  count: number;
  jobs: BatchJob[];
  /** How each export of the app has ended since the batch began, by its id: it may end before its start has answered. */
  ends: Record<string, 'done' | 'failed' | 'stopped'>;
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

/** Exports what is picked, in the order in which it is listed. */
export async function exportPicked(order: readonly Folder[], folder: string | undefined): Promise<void> {
  const { picked } = usePicks.getState();
  const paths = order.filter((path) => picked.includes(path));
  if (paths.length === 0) return;
  dismissBatch();
  isStopped = false;
  clearPicks();
  const own: Batch = { starting: true, count: paths.length, jobs: [], ends: {}, folder, doneAt: null };
  useBatch.setState({ batch: own });
  unfollow = follow();
  const stop = unfollow;
  for (const path of paths) {
    if (isStopped) break;
    const job = await desktop.renders
      .exportProject(path, 'mac')
      .catch((failure: unknown) => ({ path, error: failureSentence(failure) }));
    // Dismissed meanwhile, and perhaps followed by another batch.
    if (unfollow !== stop) return;
    change(({ jobs }) => ({ jobs: [...jobs, job] }));
    if (isStopped) await cancel(job);
  }
  change(() => ({ starting: false }));
}

export function dismissBatch(): void {
  unfollow?.();
  unfollow = undefined;
  useBatch.setState({ batch: null });
}

/** Ends all that has not ended: the whole batch stands in the line, not only the film that is being made. */
export async function stopBatch(): Promise<void> {
  isStopped = true;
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
    desktop.renders.onEnded(({ cancelled, complete, id }) =>
      change(({ ends }) => ({ ends: { ...ends, [id]: complete ? 'done' : cancelled ? 'stopped' : 'failed' } })),
    ),
    desktop.renders.onLine(({ line, projectPath }) => {
      lines.set(projectPath, line);
      const entries = [...lines.values()].flat().toSorted((one, other) => (one.place ?? 0) - (other.place ?? 0));
      change(() => ({ doneAt: estimateQueue(entries, Date.now()).doneAt }));
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

export function summary({ count, ends, jobs, starting }: Batch) {
  const endOf = ({ error, jobId }: BatchJob) => (error === undefined ? ends[jobId!] : 'failed');
  const done = jobs.filter((job) => endOf(job) === 'done');
  return {
    done: done.length,
    total: count,
    failed: jobs.filter((job) => endOf(job) === 'failed').length,
    lastDone: done.at(-1)?.path,
    hasEnded: !starting && jobs.every(endOf),
  };
}
