/*
 * Declares a one-way progress event, open to browser tabs too.
 */
import { event } from '../entry.ts';

export const snipfoldOpenBridge = {
  /** `fraction`: 0 to 1. */
  'snipfold-open:progress': event<{ phase: string; fraction?: number }>({ tab: true }),
};
