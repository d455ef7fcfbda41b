import { event } from '../entry.ts';

export const navBridge = {
  /** From the menu. */
  'nav:command': event<'back' | 'forward' | 'sidebar'>(),
};
