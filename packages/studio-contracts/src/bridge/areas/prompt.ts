import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const promptBridge = {
  /** Null: there was nothing to better. */
  'prompt:improve': call<
    (wish: {
      idea: string;
      reference?: Record<string, unknown>;
      path?: Folder;
      purpose: string;
      model?: string;
    }) => string[] | null
  >({ tab: true }),
};
