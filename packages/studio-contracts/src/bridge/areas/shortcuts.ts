/*
 * Declares one answered channel that takes `MenuKeys`; `tab` stays false.
 */
import type { MenuKeys } from '../../menuKeys.ts';
import { call } from '../entry.ts';

export const shortcutsBridge = {
  'shortcuts:save': call<(keys: MenuKeys) => void>(),
};
