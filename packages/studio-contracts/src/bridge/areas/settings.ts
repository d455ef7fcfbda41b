import { event } from '../entry.ts';

export const settingsBridge = {
  /** The section to show, if one is meant. */
  'settings:open': event<string | undefined>(),
};
