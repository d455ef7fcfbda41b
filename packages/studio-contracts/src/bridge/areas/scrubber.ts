import type { Folder, Seconds } from '../../units.ts';
import { call } from '../entry.ts';

export const scrubberBridge = {
  'scrubber:hoverFrame': call<(project: Folder, seconds: Seconds, choice: 'small' | 'large') => unknown>({ tab: true }),
};
