import { event } from '../entry.ts';

export const settingsBridge = {
  'settings:open': event<unknown>(),
};
