import type { ImportAnswer, ImportOptions } from '../../media/importRecords.ts';
import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const clipboardBridge = {
  'clipboard:write': call<(text: string) => boolean>(),
  /** Only within a second of a paste key that the shell itself saw; answers a token for `importPaste`. */
  'clipboard:preparePaste': call<() => string | null>(),
  'clipboard:importPaste': call<(project: Folder, token: string, options?: ImportOptions) => ImportAnswer>(),
};
