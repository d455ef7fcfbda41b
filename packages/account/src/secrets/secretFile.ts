import type { Keychain } from './keychain.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readFile, rm } from 'node:fs/promises';

/** A secret in a file of its own, sealed. Where no keychain runs it is kept in memory alone, for as long as the app runs. */
export function createSecretFile(file: string, keychain: Keychain) {
  let held: string | null | undefined;

  async function load(): Promise<string | null> {
    const sealed = await unlessMissing(readFile(file));
    return sealed ? keychain.open(sealed) : null;
  }

  return {
    async read(): Promise<string | null> {
      if (held !== undefined) return held;
      const text = await load().catch((failure: unknown) => {
        noteError(failure, 'secretFile');
        return null;
      });
      return (held ??= text); // another call may have written meanwhile
    },
    /** Null forgets it. What could not be stored holds all the same until the app ends; the failure is the caller's. */
    async write(text: string | null): Promise<void> {
      held = text;
      if (text !== null && (await keychain.isAvailable()))
        await writeWhole(file, await keychain.seal(text), { mode: 0o600 });
      else await rm(file, { force: true });
    },
  };
}

export type SecretFile = ReturnType<typeof createSecretFile>;
