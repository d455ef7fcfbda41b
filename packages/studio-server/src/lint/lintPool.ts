/**
 * Lints in one worker thread, one request after another. A page can make the linter run away; its worker is then stopped,
 * the request answered with a finding that says so, and the next ones go to a fresh worker.
 */
import { resultOf, type LintFinding, type LintResult } from '@vantora/core/lint/finding.ts';
import { openWorker } from '@vantora/system/process/workerThread.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { Worker } from 'node:worker_threads';
import type { FromLintWorker, LintRequest, ToLintWorker } from './messages.ts';

export interface LintLimits {
  /** How much long-lived memory the worker may take. */
  heapMb: number;
  /**
   * How long a new worker may take until its ready message.
   */
  startMs: number;
  /** How long one request may take. */
  lintMs: number;
}

const usualLimits: LintLimits = { heapMb: 1024, startMs: 20_000, lintMs: 30_000 };

/**
 * A request with both ends of its caller's promise. It stands in the line or is the running
 * worker's job, never both. Settling it a second time does nothing, which the cancel path relies
 * on.
 */
interface Job {
  request: LintRequest;
  resolve: (result: LintResult) => void;
  reject: (failure: Error) => void;
  began: number;
}

type EndReason = 'timeout' | 'ended' | 'cancelled';

/**
 * One life of a worker. Its handlers keep this object and compare it with running, so whatever a
 * stopped worker still sends or reports changes nothing. The one timer serves first for the start,
 * then for each job.
 */
interface Running {
  worker: Worker;
  ready: boolean;
  job: Job | undefined;
  timer: NodeJS.Timeout | undefined;
}

export function createLintPool(limits: LintLimits = usualLimits) {
  const line: Job[] = [];
  let running: Running | undefined;

  function start(): void {
    let worker: Worker;
    try {
      worker = startLintWorker(limits.heapMb);
    } catch {
      track('desktop_lint_unavailable', { reason: 'start_failed' });
      for (const job of line.splice(0)) job.resolve(answer(job.request, UNAVAILABLE));
      return;
    }
    const started: Running = { worker, ready: false, job: undefined, timer: undefined };
    running = started;
    started.timer = setTimeout(() => endUnready(started, 'start_timeout'), limits.startMs);
    // A failing worker can report both an error and an exit; whichever comes second finds this
    // life already over.
    const onEnd = () => (started.ready ? end(started, 'ended') : endUnready(started, 'ended_early'));
    worker.on('error', onEnd);
    worker.on('exit', onEnd);
    worker.on('message', (message: FromLintWorker) => {
      if (started !== running) return;
      if ('ready' in message) {
        started.ready = true;
        next(started);
        return;
      }
      const { job } = started;
      // The worker gets its next request before the finished one is settled. The job has to be
      // read first, because next puts another in its place.
      next(started);
      if ('error' in message) job?.reject(new Error(message.error));
      else job?.resolve(message.result);
    });
  }

  function next(started: Running): void {
    clearTimeout(started.timer);
    started.job = line.shift();
    const { job, worker } = started;
    if (!job) return worker.unref(); // an idle worker does not keep the app from closing
    worker.ref();
    job.began = performance.now();
    try {
      // One id does for all: only one request is out at a time, and its answer belongs to
      // started.job.
      worker.postMessage({ id: 0, ...job.request } satisfies ToLintWorker);
    } catch (failure) {
      // A request that cannot be copied to the thread fails alone; the worker stays and takes the
      // next in line.
      job.reject(failure as Error);
      return next(started);
    }
    started.timer = setTimeout(() => end(started, 'timeout'), limits.lintMs);
  }

  /** Answers whether it was this call that ended it. */
  function stop(started: Running): boolean {
    if (started !== running) return false;
    // Cleared before the worker is terminated, so that its exit is not taken for a crash that
    // needs another answer.
    running = undefined;
    clearTimeout(started.timer);
    void started.worker.terminate();
    return true;
  }

  /** No worker came to be: another one would fare no better. */
  function endUnready(started: Running, reason: 'start_timeout' | 'ended_early'): void {
    if (!stop(started)) return;
    track('desktop_lint_unavailable', { reason });
    const finding = reason === 'start_timeout' ? STOPPED : UNAVAILABLE;
    for (const job of line.splice(0)) job.resolve(answer(job.request, finding));
  }

  // Ends a worker that had been ready. Its job is answered with a finding; after a cancel the
  // promise is already rejected, so that answer has no effect. A fresh worker starts only if
  // requests are waiting, otherwise the next call of lint starts one.
  function end(started: Running, reason: EndReason): void {
    const { job } = started;
    if (!stop(started)) return;
    if (job) {
      const spent = Math.round(performance.now() - job.began);
      track('desktop_lint_aborted', { reason, after_ms: spent });
      job.resolve(answer(job.request, STOPPED, spent));
    }
    if (line.length > 0) start();
  }

  return {
    lint(request: LintRequest, signal?: AbortSignal): Promise<LintResult> {
      return new Promise((resolve, reject) => {
        // Throwing in here rejects the promise, so a request that is aborted beforehand never
        // enters the line.
        signal?.throwIfAborted();
        const job: Job = { request, resolve, reject, began: 0 };
        signal?.addEventListener(
          'abort',
          () => {
            reject(signal.reason as Error);
            // A waiting request just leaves the line. One that is being linted costs the worker,
            // since the pool has no other way to interrupt it.
            const waiting = line.indexOf(job);
            if (waiting !== -1) line.splice(waiting, 1);
            else if (running?.job === job) end(running, 'cancelled');
          },
          { once: true },
        );
        line.push(job);
        // While the worker is starting or busy nothing is done here: its ready message or its next
        // answer takes the job from the line.
        if (!running) start();
        else if (running.ready && !running.job) next(running);
      });
    },
    end() {
      // The running job is collected before stop clears running. Callers get a result, not a
      // rejection, and a later lint would start a new worker.
      const open = [running?.job, ...line.splice(0)];
      if (running) stop(running);
      for (const job of open) job?.resolve(answer(job.request, STOPPED));
    },
  };
}

export type LintPool = ReturnType<typeof createLintPool>;

const STOPPED: LintFinding = {
  code: 'lint_aborted',
  severity: 'error',
  message:
    "This composition's script could not be checked: linting it ran too long or out of memory, so it was stopped. A " +
    'very large or deeply nested script is the usual cause.',
  fixHint: 'Split the script, or take generated data out of it, and check again.',
};

const UNAVAILABLE: LintFinding = {
  code: 'lint_unavailable',
  severity: 'error',
  message: 'The linter could not be started, so nothing was checked.',
  fixHint: 'Check again in a moment. If it stays so, start Vantora anew.',
};

/** A result in place of the one that did not come. */
function answer(request: LintRequest, finding: LintFinding, totalMs = 0): LintResult {
  // Only a request with html can name its page; for a project the finding carries no file.
  const file = 'html' in request ? request.opts?.filePath : undefined;
  return resultOf([file === undefined ? finding : { ...finding, file }], {
    totalMs,
    groupMs: {},
    slowestRule: '',
    slowestRuleMs: 0,
  });
}

const startLintWorker = (heapMb: number): Worker => openWorker(import.meta.url, 'lint', { heapMb });
