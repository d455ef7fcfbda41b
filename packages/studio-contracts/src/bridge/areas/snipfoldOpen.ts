import { event } from '../entry.ts';

export const snipfoldOpenBridge = {
  'snipfold-open:progress': event<unknown>({ tab: true }),
};
