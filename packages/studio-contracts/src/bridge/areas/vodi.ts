import { call, event } from '../entry.ts';

export const vodiBridge = {
  'vodi:get': call<() => { on: unknown; viewingAsUser: unknown } | null>({ tab: true }),
  'vodi:changed': event<unknown>({ tab: true }),
  'vodi:set': call<(on: boolean) => void>({ tab: true }),
  'vodi:viewAsUser': call<(on: boolean) => { on: unknown; switching?: unknown } | null>({ tab: true }),
};
