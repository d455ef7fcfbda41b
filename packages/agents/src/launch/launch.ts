import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

import type { RunOptions } from '../commandLines/runOptions.ts';
import type { EngineId } from '../engineFacts.data.ts';

/** One start of an agent while it is being prepared. */
export interface Launch {
  engine: EngineId;
  project: Folder;
  program: string;
  prompt: string;
  options: RunOptions;
  env: NodeJS.ProcessEnv;
  signal: AbortSignal;
  /** A folder that nobody else can read. It goes with the process, or with the start that fails. */
  privateFolder: (purpose: string) => Promise<Folder>;
  /** Whatever else does. */
  own: (end: () => unknown) => void;
}

/** What an engine needs beside its command line. */
export interface Prepared {
  options?: Partial<RunOptions>;
  env?: NodeJS.ProcessEnv;
}

/** The agent is not started, for a reason that the run's failure tells by its kind. */
export class LaunchRefusal extends Refusal {
  readonly facts: Partial<RunFailure>;

  constructor(message: string, facts: Partial<RunFailure>, options?: ErrorOptions) {
    super(message, options);
    this.facts = facts;
  }
}
