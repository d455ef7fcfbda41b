import { call } from '../entry.ts';

export const shortcutsBridge = {
  'shortcuts:save': call<(menuKeys: unknown) => void>(),
};
