import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StepAnswer } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { track } from '@vantora/system/reports/track.ts';

const longestStartWaitMs = 120_000;

export interface GateRequest {
  step: string;
  signal: AbortSignal;
  /** It makes copies of videos first, which explains its minutes. */
  preparesMedia?: boolean;
  /** How far its work has come. */
  stage: () => string;
  /** Whom it waits for, whenever that changes, and for how many seconds at most. */
  tellQueue: (behind: { step: string }[], seconds: number) => void;
}

interface Passing extends GateRequest {
  started?: number;
  /** The line has moved. */
  moved: () => void;
}

const secondsSince = (from: number) => Math.round((Date.now() - from) / 1000);

/** The steps of all agents that pass the app's one gate; of others nobody asks how long they stood in line. */
export const gatedSteps: readonly string[] = ['check', 'lint', 'snapshot', 'gate'];

/**
 * Lets one step work at a time, in the order of asking. Checks and snapshots of all agents pass one such gate: together
 * they would only slow each other and the preview. A step is given up when nothing ahead of it starts for `waitMs`.
 */
export function createStepGate(waitMs = longestStartWaitMs) {
  const line: Passing[] = [];

  function notStarted(step: string): Refusal {
    const holder = line.find(({ started }) => started !== undefined);
    const holds = holder
      ? `${holder.step} is still running at ${holder.stage()} for ${secondsSince(holder.started!)} s`
      : 'another step is still running';
    return new Refusal(
      `${step}: not started, ${holds}. The app runs one check or snapshot at a time; try again once it ends.`,
    );
  }

  async function waitForTurn(own: Passing): Promise<void> {
    const { step, signal, tellQueue } = own;
    let limit: NodeJS.Timeout | undefined;
    let first: Passing | undefined;
    try {
      await new Promise<void>((begin, fail) => {
        signal.throwIfAborted();
        signal.addEventListener('abort', () => fail(signal.reason as Error), { once: true });
        own.moved = () => {
          if (line[0] === own) return begin();
          const ahead = line.slice(0, line.indexOf(own));
          tellQueue(
            ahead.map((other) => ({ step: other.step })),
            waitMs / 1000,
          );
          if (line[0] === first) return;
          first = line[0];
          clearTimeout(limit);
          limit = setTimeout(() => fail(notStarted(step)), waitMs).unref();
        };
        own.moved();
      });
    } finally {
      clearTimeout(limit);
      own.moved = () => {};
    }
  }

  async function pass<Result>(asked: GateRequest, work: () => Promise<Result>): Promise<Result> {
    const own: Passing = { ...asked, moved() {} };
    const [at, holder] = [Date.now(), line[0]];
    line.push(own);
    let held = {};
    let outcome: string | undefined;
    try {
      await waitForTurn(own);
      own.started = Date.now();
      if (holder?.started) held = { holder_step: holder.step, holder_ran_s: secondsSince(holder.started) };
      if (own.step === 'gate') outcome = 'error';
      const result = await work();
      if (outcome) outcome = (result as StepAnswer).code === 0 ? 'pass' : 'fail';
      return result;
    } finally {
      const ran = own.started === undefined ? 0 : secondsSince(own.started);
      if (gatedSteps.includes(own.step))
        track('desktop_step_ran', {
          step: own.step,
          waited_s: secondsSince(at) - ran,
          ran_s: ran,
          stage: own.stage(),
          prepare_media: own.preparesMedia === true,
          ...held,
          ...(outcome && { outcome }),
        });
      line.splice(line.indexOf(own), 1);
      for (const other of [...line]) other.moved();
    }
  }

  return { pass };
}

export type StepGate = ReturnType<typeof createStepGate>;
