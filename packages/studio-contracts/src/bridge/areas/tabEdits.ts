import type { Folder, Seconds } from '../../units.ts';
import type { WordStretch } from '../../words/wordStretch.ts';
import { call } from '../entry.ts';
import type { SuggestedCut } from './script.ts';

export const tabEditsBridge = {
  /** Which cuts the person is likely to make next. */
  'tabEdits:predict': call<
    (
      project: Folder,
      known: {
        script: unknown;
        history: unknown;
        accepted: WordStretch[];
        kept: WordStretch[];
        /** Shorter pauses are left alone. */
        pauseFloor: Seconds;
        candidates: WordStretch[];
      },
    ) => SuggestedCut[]
  >({ tab: true }),
};
