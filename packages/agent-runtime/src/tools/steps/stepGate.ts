/*
 * Lets one piece of work run at a time, in the order of the calls. Each pass waits for the promise
 * that the one before it left in last and puts its own there, so the calls form a chain; line
 * holds the same calls as data, for telling who is ahead and who is running. A call that waits too
 * long or is aborted leaves without doing its work.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { track } from '@vantora/system/reports/track.ts';

const longestStartWaitMs = 120_000;

interface Passing {
  step: string;
  asked: number;
  started?: number;
}

export interface GateRequest {
  step: string;
  signal: AbortSignal;
  /** Whom it waits for, and for how many seconds at most. */
  tellQueue: (behind: { step: string }[], seconds: number) => void;
}

/** Checks and snapshots of all agents come one after the other: together they would only slow each other and the preview. */
export function createStepGate(waitMs = longestStartWaitMs) {
  const line: Passing[] = [];
  let last: Promise<unknown> = Promise.resolve();

  const seconds = (from: number) => Math.round((Date.now() - from) / 1000);
  function holderWords(): string {
    const holder = line.find(({ started }) => started !== undefined);
    return holder
      ? `${holder.step} is still running for ${seconds(holder.started!)} s`
      : 'another step is still running';
  }

  async function pass<Result>({ step, signal, tellQueue }: GateRequest, work: () => Promise<Result>): Promise<Result> {
    const own: Passing = { step, asked: Date.now() };
    const ahead = line.map((other) => ({ step: other.step }));
    line.push(own);
    if (ahead.length) tellQueue(ahead, waitMs / 1000);
    const leave = () => {
      if (line.includes(own)) line.splice(line.indexOf(own), 1);
    };

    // With A running and B and C waiting, B may give up: its promise then settles only after A's,
    // so C still starts after A and not beside it.
    const before = last;
    let free!: () => void;
    last = new Promise<void>((settle) => (free = settle));
    /** Who gives up keeps the order of those behind. */
    const giveUp = () => {
      leave();
      void before.then(free);
    };
    let limit: NodeJS.Timeout | undefined;
    const tooLate = new Promise<'late'>((settle) => (limit = setTimeout(settle, waitMs, 'late').unref()));
    const called = new Promise<'called off'>((settle) => {
      // A signal that was aborted earlier sends no event any more.
      if (signal.aborted) settle('called off');
      signal.addEventListener('abort', () => settle('called off'), { once: true });
    });
    const end = await Promise.race([before.then(() => 'free' as const), tooLate, called]);
    // The limit counts only up to the start; work that runs is not cut short by it.
    clearTimeout(limit);
    if (end === 'late') {
      const words = `${step}: not started, ${holderWords()}. The app runs one check or snapshot at a time; try again once it ends.`;
      giveUp();
      throw new Refusal(words);
    }
    if (end === 'called off') {
      giveUp();
      // Throws the signal's own reason, by which the caller can tell why it ended.
      signal.throwIfAborted();
    }
    own.started = Date.now();
    try {
      return await work();
    } finally {
      track('desktop_step_ran', {
        step,
        waited_s: Math.round((own.started - own.asked) / 1000),
        ran_s: seconds(own.started),
      });
      // Reached after a failure too, or those behind would wait until their limit.
      leave();
      free();
    }
  }

  return { pass };
}

export type StepGate = ReturnType<typeof createStepGate>;
