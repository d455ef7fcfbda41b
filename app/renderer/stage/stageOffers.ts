import type { Folder } from '@vantora/studio-contracts/units.ts';

/** What other concerns offer on the stage; it does without those that are not there. */
export interface StageOffers {
  /** `samples` show on its card what generated media can look like. */
  generateMedia?: { open: (project: Folder) => void; samples: readonly string[] };
}
