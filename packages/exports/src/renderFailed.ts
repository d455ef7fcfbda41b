import type { DiskRefusal, FailedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** What a failure tells beside its sentence, for the panel and for reports. */
export interface FailureFacts {
  /** A closed word: "cli", "spawn", "save", "room", "prepare". */
  kind: string;
  cliCode?: string;
  exitCode?: number | null;
  signal?: string | null;
  fault?: FailedExport['fault'];
  refusal?: DiskRefusal;
  folderRefused?: true;
  cloudPending?: true;
  kept?: ProjectPath;
  /** For reports alone. */
  more?: Record<string, string | number | undefined>;
}

export class RenderFailed extends Refusal {
  readonly facts: FailureFacts;

  constructor(sentence: string, facts: FailureFacts, options?: ErrorOptions) {
    super(sentence, options);
    this.facts = facts;
  }
}
