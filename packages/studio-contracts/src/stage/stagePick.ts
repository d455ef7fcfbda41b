import type { Handle } from '../preview/handle.ts';
import type { Box } from '../units.ts';

/** One element picked on the stage or the timeline; the first pick of a list is the primary one. */
export interface StagePick {
  selector: string;
  label: string;
  /** Null while the element shows nothing at this time. */
  box: Box | null;
  origin: 'preview' | 'timeline';
  id?: string;
  name?: string;
  note?: string;
  handle?: Handle;
}
