import { call, event } from '../entry.ts';

export const zentrikKeyBridge = {
  'zentrikKey:changed': event<boolean>({ tab: true }),
  'zentrikKey:peek': call<() => unknown>({ tab: true }),
  'zentrikKey:remove': call<() => void>({ tab: true }),
  'zentrikKey:save': call<(key: string) => unknown>({ tab: true }),
  'zentrikKey:status': call<() => unknown>({ tab: true }),
};
