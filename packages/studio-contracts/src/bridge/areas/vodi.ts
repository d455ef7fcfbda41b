/*
 * Types a state of two flags that pages can read, change and follow; null is possible besides both
 * being false.
 */
import { call, event } from '../entry.ts';

export const vodiBridge = {
  'vodi:get': call<() => { on: boolean; viewingAsUser: boolean } | null>({ tab: true }),
  'vodi:changed': event<{ on: boolean; viewingAsUser: boolean } | null>({ tab: true }),
  'vodi:set': call<(on: boolean) => void>({ tab: true }),
  'vodi:viewAsUser': call<(on: boolean) => { on: boolean; switching?: boolean } | null>({ tab: true }),
};
