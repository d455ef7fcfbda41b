import type { Epoch } from '../units.ts';

/** Why a run failed or was stopped. `message` is a sentence for the person, shown as it stands. */
export interface RunFailure {
  kind: string;
  engine: string;
  message: string;
  detail?: string;
  failureKind?: string;
  cause?: string;
  stage?: 'launch' | 'spawn';
  /** The engine never took the request: nothing was done and nothing spent. */
  notTaken?: true;

  /** When the usage limit ends: the engine's own words, and the time. */
  resets?: string;
  resetsAt?: Epoch;

  /** An engine that is too old: its version, the one needed, and how the update went. */
  have?: string;
  need?: string;
  model?: string;
  modelName?: string;
  update?: string;
  updateFailed?: string;
  updateWhy?: string;

  /** The command that signs the engine in. */
  signIn?: string;
  needsFullAccess?: true;
  /** What the agent wanted to run, and the step that allows it. */
  command?: string;
  step?: string;
  missingFile?: string;
  procs?: Record<string, unknown>[];

  /** An agent that never began: how far its launcher came, and whether and when it asked for the app's tools. */
  startStage?: string;
  toolsListed?: boolean;
  toolsListedS?: number;
}
