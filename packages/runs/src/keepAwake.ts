import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { keepsAwake } from '@vantora/studio-contracts/runs/jobState.ts';

/** Holds the computer awake from the first agent at work to the last. `hold` answers its own end. */
export function createAwakeKeeper(hold: () => () => void) {
  const working = new Set<string>();
  let release: (() => void) | undefined;
  const settle = () => {
    if (working.size > 0) release ??= hold();
    else {
      release?.();
      release = undefined;
    }
  };
  return {
    hear(job: AgentJob) {
      if (keepsAwake(job) && !job.dismissed) working.add(job.id);
      else working.delete(job.id);
      settle();
    },
    stop() {
      working.clear();
      settle();
    },
  };
}
