import { call, event } from '../entry.ts';

/** Null: no key is saved. */
export type SavedKey = { at: 'saved'; last4: string; rejected?: boolean } | { at: 'unreadable' } | null;

export const zentrikKeyBridge = {
  'zentrikKey:peek': call<() => SavedKey>({ tab: true }),
  /** Asks the service whether it still takes the key. */
  'zentrikKey:status': call<() => SavedKey>({ tab: true }),
  'zentrikKey:save': call<(key: string) => SavedKey>({ tab: true }),
  'zentrikKey:remove': call<() => void>({ tab: true }),
  /** Is one saved now? */
  'zentrikKey:changed': event<boolean>({ tab: true }),
};
