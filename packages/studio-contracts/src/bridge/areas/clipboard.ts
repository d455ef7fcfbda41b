import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const clipboardBridge = {
  'clipboard:importPaste': call<(project: Folder, token: unknown, undokeyOrFolder?: unknown) => unknown>(),
  'clipboard:preparePaste': call<() => unknown>(),
  'clipboard:write': call<(text: string) => boolean>(),
};
