import { setTimeout as wait } from 'node:timers/promises';

export interface Pace {
  /** The least time between two questions. */
  floor: number;
  /** Between questions that nobody's wish brings about. */
  every: number;
  /** What the waits after a question without an answer are counted in. */
  retry: number;
  /** How long a reader waits for the first answer of the launch. */
  patience: number;
}

const usualPace: Pace = { floor: 30_000, every: 600_000, retry: 5_000, patience: 3_000 };
const retriesAfter = [1, 3, 9, 24];

interface Question {
  began: number;
  abort: AbortController;
  done: Promise<void>;
}

/** Asks again and again for what may change. Whoever reads it waits a moment for the first answer, and never later. */
export function createFlagPoller<Answer>({
  ask,
  land,
  pace: given,
  isKnown = false,
}: {
  /** Nothing: there was no answer. */
  ask: (signal: AbortSignal) => Promise<Answer | undefined>;
  land: (answer: Answer) => void;
  pace?: Partial<Pace>;
  /** An earlier launch has left an answer. */
  isKnown?: boolean;
}) {
  const pace = { ...usualPace, ...given };
  let pending: Question | undefined;
  let lastBegan = -Infinity;
  let hasSettled = isKnown;
  let tries = 0;
  let retry: NodeJS.Timeout | undefined;
  const timer = setInterval(begin, pace.every).unref();

  function begin(): void {
    const now = performance.now();
    if (pending || now - lastBegan < pace.floor) return;
    lastBegan = now;
    const abort = new AbortController();
    pending = { began: now, abort, done: settle(abort.signal) };
  }

  async function settle(signal: AbortSignal): Promise<void> {
    const answer = await ask(signal).catch(() => undefined);
    if (signal.aborted) return;
    pending = undefined;
    hasSettled = true;
    clearTimeout(retry);
    if (answer !== undefined) {
      tries = 0;
      land(answer);
    } else if (tries < retriesAfter.length) {
      retry = setTimeout(askNow, retriesAfter[tries++]! * pace.retry).unref();
    }
  }

  function askNow(): void {
    lastBegan = -Infinity;
    begin();
  }

  function forget(): void {
    clearTimeout(retry);
    pending?.abort.abort();
    pending = undefined;
  }

  async function read(): Promise<void> {
    begin();
    const until = (pending?.began ?? 0) + pace.patience;
    while (pending && !hasSettled) {
      const left = until - performance.now();
      if (left <= 0) return;
      await Promise.race([pending.done, wait(left, undefined, { ref: false })]);
    }
  }

  return {
    read,
    /** For somebody else than before: what is asked now does not count any more. */
    async refresh(): Promise<void> {
      forget();
      tries = 0;
      hasSettled = false;
      askNow();
      await read();
    },
    stop(): void {
      clearInterval(timer);
      forget();
    },
  };
}
