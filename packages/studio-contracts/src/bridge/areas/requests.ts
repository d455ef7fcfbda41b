import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const requestsBridge = {
  'requests:captureFrame': call<(project: Folder, request: string, choice: 'before' | 'after') => unknown>({
    tab: true,
  }),
  'requests:editMoment': call<(project: Folder, threeValues: unknown) => void>({ tab: true }),
};
