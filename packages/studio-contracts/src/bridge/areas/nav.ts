import { event } from '../entry.ts';

export const navBridge = {
  'nav:command': event<unknown>(),
};
