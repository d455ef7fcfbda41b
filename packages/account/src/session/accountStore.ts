import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readFile, rm } from 'node:fs/promises';

import type { Keychain } from '../secrets/keychain.ts';
import { type AccountRecord, accountRecord } from './accountRecord.ts';

type Unreadable = 'keychain_refused' | 'read_failed';

/** `unreadable`: there is a sign-in, and it may be read again later, so nobody is to be signed out for it. */
export type StoredAccount = { account: AccountRecord | null } | { unreadable: Unreadable };

export interface AccountStoreParts {
  file: string;
  keychain: Keychain;
}

/** The person's sign-in, sealed in a file. Where it cannot be stored it lasts as long as the app runs. */
export function createAccountStore({ file, keychain }: AccountStoreParts) {
  let known: AccountRecord | null | undefined;
  let sessionOnly: { noKeyring: boolean } | undefined;

  async function readSealed(): Promise<StoredAccount> {
    let unreadable: Unreadable = 'read_failed';
    try {
      const sealed = await readFile(file);
      unreadable = 'keychain_refused';
      const text = await keychain.open(sealed);
      unreadable = 'read_failed';
      return { account: accountRecord.parse(JSON.parse(text)) };
    } catch (failure) {
      if (codeOf(failure) === 'ENOENT') return { account: null };
      console.warn('[account] stored sign-in unreadable:', (failure as Error).name); // its words could quote the secret
      return { unreadable };
    }
  }

  async function write(record: AccountRecord): Promise<void> {
    const isStored =
      !sessionOnly && known?.access_token === record.access_token && known.refresh_token === record.refresh_token;
    known = record;
    let noKeyring = false;
    try {
      if (await keychain.isAvailable()) {
        await writeWhole(file, await keychain.seal(JSON.stringify(record)), { mode: 0o600 });
        sessionOnly = undefined;
        return;
      }
      noKeyring = true;
    } catch (failure) {
      noteError(failure, 'accountStore');
    }
    if (isStored) return; // only what is known beside the tokens is older there
    sessionOnly = { noKeyring };
    // Tokens serve once: those that lie there from before would only be refused after the next start.
    await rm(file, { force: true }).catch(() => undefined);
  }

  return {
    async read(): Promise<StoredAccount> {
      if (known !== undefined) return { account: known };
      const stored = await readSealed();
      // Somebody may have signed in meanwhile.
      if (known !== undefined) return { account: known };
      if ('account' in stored) known = stored.account;
      return stored;
    },
    async save(record: AccountRecord, isWanted: () => boolean): Promise<'saved' | 'dropped'> {
      if (!isWanted()) return 'dropped';
      await write(record);
      return 'saved';
    },
    /** Adds what has become known about the sign-in with this token. */
    async keepIdentity(token: string, fields: Partial<AccountRecord>, isWanted: () => boolean): Promise<void> {
      if (known?.access_token === token && isWanted()) await write({ ...known, ...fields });
    },
    async clear(): Promise<void> {
      known = null;
      sessionOnly = undefined;
      await rm(file, { force: true });
    },
    sessionOnly: () => sessionOnly,
  };
}

export type AccountStore = ReturnType<typeof createAccountStore>;
