import { createWorkerThread, openWorker } from './workerThread.ts';

export interface BrokeredRun {
  program: string;
  args: readonly string[];
  options: {
    cwd?: string;
    env?: NodeJS.ProcessEnv;
    graceMs?: number;
    timeoutMs?: number;
    input?: string | Uint8Array;
    maxOutput?: number;
  };
}

/** An error loses its fields on the way between threads, so they travel beside its message. */
export type BrokerAnswer = { stdout: Uint8Array; stderr: string } | { message: string; facts: object };

const thread = createWorkerThread<BrokeredRun, BrokerAnswer>(() => openWorker(import.meta.url, 'broker'));

/** Runs a program from a thread of its own. On Windows a virus scanner can hold up whoever starts one for seconds. */
export function runInBroker({ options, ...run }: BrokeredRun, signal?: AbortSignal): Promise<BrokerAnswer> {
  // A thread has the environment of the moment at which it began.
  return thread.ask(
    { ...run, options: { ...options, env: { ...(options.env ?? process.env) } } },
    signal && { signal },
  );
}
