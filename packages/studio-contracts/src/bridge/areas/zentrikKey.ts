import { call, event } from '../entry.ts';

/** Null: no key is saved. `usd`: what the service has last said that is left on it. */
export type SavedKey =
  | { at: 'saved'; last4: string; rejected?: boolean; usd?: number | null }
  | { at: 'unreadable' }
  | null;

/** `unsafe`: this computer has no keychain to keep it in. */
export type KeyRefusal =
  | 'empty'
  | 'signed_out'
  | 'account_changed'
  | 'unsafe'
  | 'invalid'
  | 'no_access'
  | 'offline'
  | 'unavailable';

export const zentrikKeyBridge = {
  'zentrikKey:peek': call<() => SavedKey>({ tab: true }),
  /** Asks the service whether it still takes the key. */
  'zentrikKey:status': call<() => SavedKey>({ tab: true }),
  'zentrikKey:save': call<(key: string) => SavedKey | { at: 'refused'; reason: KeyRefusal }>({ tab: true }),
  'zentrikKey:remove': call<() => void>({ tab: true }),
  /** Is one saved now? */
  'zentrikKey:changed': event<boolean>({ tab: true }),
};
