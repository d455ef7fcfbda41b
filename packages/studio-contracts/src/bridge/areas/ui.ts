import { event } from '../entry.ts';

export const uiBridge = {
  /** An agent shows the person a place: the page's address with project and time. */
  'ui:navigate': event<string>(),
};
