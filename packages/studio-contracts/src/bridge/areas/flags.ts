/*
 * Reads the flags on request and brings changes in the same shape.
 */
import type { FlagAnswer } from '../../flags/flagAnswer.ts';
import { call, event } from '../entry.ts';

export const flagsBridge = {
  'flags:read': call<() => FlagAnswer>({ tab: true }),
  'flags:changed': event<FlagAnswer>({ tab: true }),
};
