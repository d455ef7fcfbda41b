import { event } from '../entry.ts';

export const fileBridge = {
  /** From the File menu and the tray. */
  'file:command': event<'new' | 'open' | 'find'>(),
};
