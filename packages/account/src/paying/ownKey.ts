/*
 * Checks a typed key with the service, stores it for the signed-in account and hands it out to pay
 * with. The owner is looked up anew on each call, so a change of account changes which key is
 * seen. What the service said of a key lives in memory alone, fed by checks and by `rejected`; it
 * decides whether `read` gives the key out and what `peek` adds to it.
 */
import type { KeyRefusal, SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import type { Keychain } from '../secrets/keychain.ts';
import { checkZentrikKey } from './checkZentrikKey.ts';
import { savedKeyStore } from './savedKeys.ts';

interface OwnKeyParts {
  folder: string;
  keychain: Keychain;
  /** Whose key it is: the account that is signed in. */
  owner: () => Promise<string | undefined>;
  address: () => Promise<string | undefined>;
  /** The person pays otherwise than before. */
  changed: (isSaved: boolean) => void;
}

/** The person's own API key with the service: it pays where their plan does not. */
export function createOwnKey({ address, changed, folder, keychain, owner: ownerNow }: OwnKeyParts) {
  const store = savedKeyStore(folder, keychain);
  /** What the service has last said of a key. */
  const heard = new Map<string, { rejected?: true; usd?: number | null }>();

  // Null where nobody is signed in; callers must also tell "unreadable" apart from a found key.
  async function saved() {
    const owner = await ownerNow();
    return owner === undefined ? null : store.read(owner);
  }
  async function peek(): Promise<SavedKey> {
    const found = await saved();
    if (found === 'unreadable') return { at: 'unreadable' };
    // Null stays null. A key ending in "0001" gives that as `last4`, with the balance or the
    // rejection if one was heard since the launch.
    return found && { at: 'saved', last4: found.key.slice(-4), ...heard.get(found.key) };
  }
  async function ask(key: string) {
    const at = await address();
    const check = at ? await checkZentrikKey(at, key) : ({ at: 'refused', reason: 'offline' } as const);
    // An accepted key replaces its whole entry, which also clears an earlier rejection. Being
    // offline says nothing about the key, so what was heard before stays.
    if (check.at === 'ok') heard.set(key, { usd: check.usd });
    else if (check.reason === 'invalid' || check.reason === 'no_access') heard.set(key, { rejected: true });
    return check;
  }

  return {
    peek,
    /** To pay with; one that the service has turned away pays for nothing. */
    async read(): Promise<string | undefined> {
      const found = await saved();
      return found && found !== 'unreadable' && !heard.get(found.key)?.rejected ? found.key : undefined;
    },
    rejected: (key: string) => void heard.set(key, { rejected: true }),
    async status(): Promise<SavedKey> {
      const found = await saved();
      if (found && found !== 'unreadable') await ask(found.key);
      return peek();
    },
    // The checks that need no network come first, and nothing is stored until the service has
    // accepted the key.
    async save(typed: string): Promise<SavedKey | { at: 'refused'; reason: KeyRefusal }> {
      const refuse = (reason: KeyRefusal) => ({ at: 'refused', reason }) as const;
      const key = typed.trim();
      if (!key) return refuse('empty');
      // After trimming, 8 to 512 visible ASCII characters: a blank or line break within the key is
      // refused.
      if (!/^[\x21-\x7E]{8,512}$/.test(key)) return refuse('invalid');
      const owner = await ownerNow();
      if (owner === undefined) return refuse('signed_out');
      // A keychain that fails to answer counts as not available.
      if (!(await keychain.isAvailable().catch(() => false))) return refuse('unsafe');
      const check = await ask(key);
      if (check.at === 'refused') return refuse(check.reason);
      // The check takes time, and the account may have changed meanwhile; the key must not be
      // stored for someone who is no longer signed in.
      if ((await ownerNow()) !== owner) return refuse('account_changed');
      await store.save(owner, key);
      changed(true);
      return peek();
    },
    async remove(): Promise<void> {
      const owner = await ownerNow();
      // Signed out, there is no account to remove from, and `changed` is not called.
      if (owner === undefined) return;
      await store.remove(owner);
      changed(false);
    },
  };
}
