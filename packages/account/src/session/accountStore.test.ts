/*
 * Runs one store against a keychain whose availability check can be made to throw. After each step
 * it compares what a newly opened store reads from the file with what the running store reports as
 * session-only.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

import { keychainFor } from '../secrets/keychain.ts';
import { createAccountStore } from './accountStore.ts';

test('a keychain that is locked for a while costs no sign-in that is stored; new tokens then last until the quit', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vna-store-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const keychain = keychainFor({ folder, env: { VANTORA_TEST_KEYCHAIN: '1' } });
  let isLocked = false;
  const isAvailable = async () => {
    if (isLocked) throw new Error('locked');
    return true;
  };
  const open = () => createAccountStore({ file: join(folder, 'account'), keychain: { ...keychain, isAvailable } });
  const stored = async () => {
    const read = await open().read();
    // Undefined means that no file is left, while a file that cannot be read would give false.
    return 'account' in read && read.account?.access_token;
  };
  const store = open();
  const wanted = () => true;
  await store.save({ access_token: 'one', refresh_token: 'a' }, wanted);
  isLocked = true;
  // The file already holds these tokens, so the failed write leaves it in place and only the email
  // is missing there.
  await store.keepIdentity('one', { email: 'ada@example.com' }, wanted);
  expect([await stored(), store.sessionOnly()]).toEqual(['one', undefined]);
  await store.save({ access_token: 'two', refresh_token: 'b' }, wanted);
  // noKeyring is false because the check threw; it is true only when the check answers false.
  expect([await stored(), store.sessionOnly()]).toEqual([undefined, { noKeyring: false }]);
  isLocked = false;
  await store.keepIdentity('two', { name: 'Ada' }, wanted);
  expect([await stored(), store.sessionOnly()]).toEqual(['two', undefined]);
});
