import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import type { Sealer } from '@vantora/system/secrets/sealer.ts';
import { readFile } from 'node:fs/promises';

import { type Fields, parseObject, textOf } from '../parsers/parser.ts';

type Reason = 'file_missing' | 'keychain_refused' | 'read_failed';

/** `unreadable`: there is one, and it may be read again later, so nobody is to be signed out for it. */
export type StoredSignIn = { signIn: Fields } | { reason: Reason; unreadable?: true };

/** A sign-in that was kept sealed in a file. */
export async function readStoredSignIn(file: string, sealer: Pick<Sealer, 'open'>): Promise<StoredSignIn> {
  let reason: Reason = 'read_failed';
  try {
    const sealed = await readFile(file);
    reason = 'keychain_refused';
    const text = await sealer.open(sealed);
    reason = 'read_failed';
    const signIn = parseObject(text);
    if (!signIn) throw new SyntaxError('not a record');
    return textOf(signIn.access_token).trim() ? { signIn } : { reason };
  } catch (failure) {
    if (codeOf(failure) === 'ENOENT') return { reason: 'file_missing' };
    console.warn('[account] stored sign-in unreadable:', (failure as Error).name); // its words could quote the secret
    return { reason, unreadable: true };
  }
}
