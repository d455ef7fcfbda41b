import { event } from '../entry.ts';

export const uiBridge = {
  'ui:navigate': event<unknown>(),
};
