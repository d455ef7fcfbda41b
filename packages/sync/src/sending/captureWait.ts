/*
 * Decides when a folder is calm enough to be captured. `captureQuiet` waits for agents to finish
 * and captures through `captureSaved`, which repeats a look that was spoilt by files changing
 * under it. A refused capture goes back to the caller, and `refusedCapture` words it as a step
 * result.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { SyncHost } from '../engine/syncHost.ts';
import type { StepResult, SyncRun } from '../engine/syncRun.ts';
import type { Capture, CaptureRefused, SyncBinding } from '../records.ts';
import { failed } from './verification.ts';

const lookAgainMs = 1000;
const [savedMs, mostLooks] = [300, 4];

export interface CaptureParts {
  isAgentAt: SyncHost['isAgentAt'];
  captureBound: (binding: SyncBinding, signal: AbortSignal) => Promise<Capture>;
}

/** Looks again where somebody has saved a file at that very moment. */
export async function captureSaved(capture: () => Promise<Capture>, signal?: AbortSignal): Promise<Capture> {
  for (let looks = 1; ; looks++) {
    const captured = await capture();
    const isBusy = captured.at === 'problems' && captured.problems.every(({ problem }) => problem === 'changed');
    // Four looks have three pauses of 300 ms between them. One problem of another kind is enough
    // to stop at once, since waiting would not cure it.
    if (!isBusy || looks === mostLooks) return captured;
    await wait(savedMs, undefined, signal && { signal });
  }
}

/** The folder as it is once no agent writes in it; however long that takes. */
export async function captureQuiet(run: SyncRun, { captureBound, isAgentAt }: CaptureParts): Promise<Capture> {
  const { binding, report, signal } = run;
  for (;;) {
    if (!isAgentAt(binding.projectPath)) {
      report({ at: 'preparing' });
      const captured = await captureSaved(() => captureBound(binding, signal), signal);
      if (captured.at !== 'captured') return captured;
      const { agentTurnOpen, projectLocked } = captured.settled;
      // The agent is asked about again because one may have begun while the files were being read;
      // such a capture is thrown away.
      if (!agentTurnOpen && !projectLocked && !isAgentAt(binding.projectPath)) return captured;
    }
    report({ at: 'waiting-for-zibbo' });
    await wait(lookAgainMs, undefined, { signal });
  }
}

export const refusedCapture = (captured: CaptureRefused): StepResult =>
  captured.at === 'problems'
    ? failed({ reason: 'capture', problems: captured.problems })
    : { next: 'status', status: { at: 'off', reason: 'too-big', tooBig: captured.over } };
