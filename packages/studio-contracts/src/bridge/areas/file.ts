import { event } from '../entry.ts';

export const fileBridge = {
  'file:command': event<unknown>(),
};
