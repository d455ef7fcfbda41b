import type { Folder, Seconds } from '../../units.ts';
import { call } from '../entry.ts';

export const scrubberBridge = {
  /** Address of a picture of the film at that time. */
  'scrubber:hoverFrame': call<(project: Folder, at: Seconds, size: 'small' | 'large') => string | null>({ tab: true }),
};
