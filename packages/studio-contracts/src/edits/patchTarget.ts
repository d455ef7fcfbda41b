import type { ProjectPath } from '../units.ts';

/** How an element is found in its file: by `id`, else `vnaId`, else the selector's match at `selectorIndex` (from 0). */
export interface PatchTarget {
  id?: string;
  vnaId?: string;
  selector?: string;
  selectorIndex?: number;
  /** Absent: index.html. */
  sourceFile?: ProjectPath;
}
