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

/** The folder as it is once no agent writes in it; however long that takes. */
export async function captureQuiet(run: SyncRun, { captureBound, isAgentAt }: CaptureParts): Promise<Capture> {
  const { binding, report, signal } = run;
  let looks = 1;
  for (;;) {
    if (!isAgentAt(binding.projectPath)) {
      report({ at: 'preparing' });
      const captured = await captureBound(binding, signal);
      if (captured.at === 'too-big') return captured;
      if (captured.at === 'problems') {
        // Somebody has saved a file at this very moment.
        const isBusy = captured.problems.every(({ problem }) => problem === 'changed') && looks++ < mostLooks;
        if (!isBusy) return captured;
        await wait(savedMs, undefined, { signal });
        continue;
      }
      const { agentTurnOpen, projectLocked } = captured.settled;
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
