import type { Folder, Point } from '@vantora/studio-contracts/units.ts';

/** What other concerns offer on the stage; it does without those that are not there. */
export interface StageOffers {
  /** Puts a block of the catalogue at a point of the picture, in the film's pixels. */
  dropBlock?: (project: Folder, name: string, at: Point) => void;
  /** `samples` show on its card what generated media can look like. */
  generateMedia?: { open: (project: Folder) => void; samples: readonly string[] };
}
