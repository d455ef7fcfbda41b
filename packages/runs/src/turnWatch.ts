import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';

import type { JobRecord } from './jobRecord.ts';

/** How a turn is started, as it was planned: without its tools, its variables or anything else that holds a secret. */
export interface PlannedStart {
  bin: string;
  args: string[];
  prompt: string;
  system?: string;
  resumed?: string;
}

/** Looks on while an agent works, for traces and figures. It never fails and changes nothing. */
export interface TurnWatch {
  line(text: string): void;
  stderr(chunk: string): void;
  event(event: RunEvent): void;
  /** The agent has said its last word. */
  end(): Promise<void>;
}

/** Asked right before each turn's agent is started. */
export type WatchTurn = (job: JobRecord, start: PlannedStart) => Promise<TurnWatch | undefined>;
