import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { CompositionApi } from '../api/compositionApi.ts';
import type { SyncStage, SyncTally } from './syncTally.ts';
import type { BindingKey, SyncBinding } from '../records.ts';

/** One operation on a bound project, while it runs. */
export interface SyncRun {
  key: BindingKey;
  api: CompositionApi;
  signal: AbortSignal;
  /** The operation's own copy. What it changes counts once it is saved. */
  binding: SyncBinding;
  /** What the reports will say of it. */
  tally: SyncTally;
  /** Shows pages what goes on. */
  report: (status: SyncStatus) => void;
  /** Ends the operation when the binding has ended meanwhile. */
  save: () => Promise<void>;
  stage: <Result>(name: SyncStage, work: () => Promise<Result>) => Promise<Result>;
}

/** What follows an operation. "check": the service is asked how the project stands now. */
export type StepResult = { next: 'check' | 'local' } | { next: 'status'; status: SyncStatus };

export type Step = (run: SyncRun) => Promise<StepResult>;
