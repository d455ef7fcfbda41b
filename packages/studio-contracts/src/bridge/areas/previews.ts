/*
 * Types a single call, without arguments, that answers one of three tiers.
 */
import { call } from '../entry.ts';

export const previewsBridge = {
  'previews:tier': call<() => 'still' | 'light' | 'full'>({ tab: true }),
};
