import { StudioRequestError } from './saveErrors.ts';

/** It does not pass by itself. */
const diskFull = 507;

interface RetryOptions {
  retries?: number;
  baseDelayMs?: number;
  maxDelayMs?: number;
  jitterRatio?: number;
  random?: () => number;
  shouldRetry?: (failure: unknown, attempt: number) => boolean;
  sleep?: (milliseconds: number, signal?: AbortSignal) => Promise<void>;
  signal?: AbortSignal;
}

const attempts = new WeakMap<object, number>();

/** At which attempt a failure came. */
export const attemptOf = (failure: unknown): number | undefined => attempts.get(failure as object);

/** Tries again with growing pauses. Whatever is sent must do no harm when it arrives twice. */
export async function withSaveRetry<Result>(
  attempt: (number: number) => Promise<Result>,
  options: RetryOptions = {},
): Promise<Result> {
  const { retries = 3, shouldRetry = mayPass, sleep = pause, signal } = options;
  for (let number = 1; ; number += 1) {
    signal?.throwIfAborted();
    try {
      return await attempt(number);
    } catch (failure) {
      if (failure instanceof Error) attempts.set(failure, number);
      if (number > retries || !shouldRetry(failure, number)) throw failure;
    }
    await sleep(delayAfter(number, options), signal);
  }
}

/** An answer of the server is its last word, unless it was busy or the project held. */
function mayPass(failure: unknown): boolean {
  if (!(failure instanceof StudioRequestError)) return true;
  const { status } = failure;
  return status === 423 || status === 429 || (status >= 500 && status !== diskFull);
}

function delayAfter(
  attempt: number,
  { baseDelayMs = 500, maxDelayMs = 8_000, jitterRatio = 0.25, random = Math.random }: RetryOptions,
): number {
  const nominal = Math.min(baseDelayMs * 2 ** (attempt - 1), maxDelayMs);
  const delay = Math.round(nominal + (2 * random() - 1) * nominal * jitterRatio);
  return Math.min(Math.max(delay, 0), maxDelayMs);
}

async function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  signal?.throwIfAborted();
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer);
      reject(signal!.reason as Error);
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop);
      resolve();
    }, milliseconds);
    signal?.addEventListener('abort', stop, { once: true });
  });
}
