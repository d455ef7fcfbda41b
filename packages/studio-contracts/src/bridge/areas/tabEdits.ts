import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const tabEditsBridge = {
  'tabEdits:predict': call<
    (
      project: Folder,
      details: {
        script: unknown;
        history: unknown;
        accepted: unknown;
        kept: unknown;
        pauseFloor: unknown;
        candidates: unknown;
      },
    ) => unknown
  >({ tab: true }),
};
