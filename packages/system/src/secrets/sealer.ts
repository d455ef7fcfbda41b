import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { unlessMissing } from '../files/retryWhileBusy.ts';
import { writeWhole } from '../files/writeWhole.ts';
import { withFileLock } from '../locks/withFileLock.ts';

const algorithm = 'aes-256-gcm';
const inKeychain = 'keychain';
const [keyBytes, nonceBytes, proofBytes] = [32, 12, 16];

/**
 * Encrypts what must stand in no file as text. The key to all of it lies in the system's keychain; where none runs, in a
 * file that only the person can read. `service` names it in the keychain, one for each data folder;
 * without it the keychain is left alone.
 */
export function createSealer({ folder, service }: { folder: string; service?: string }) {
  let key: Promise<Buffer> | undefined;

  /** The file holds the key, or says that the keychain does: a locked keychain is not taken for an empty one. */
  async function findKey(): Promise<Buffer> {
    const file = join(folder, 'secrets.key');
    return withFileLock(file, async () => {
      const kept = (await unlessMissing(readFile(file, 'utf8')))?.trim();
      const isSafe = kept === inKeychain && service !== undefined;
      const known = isSafe ? await fromKeychain(service) : kept;
      const text = known ?? randomBytes(keyBytes).toString('base64');
      // One that lies in the file moves as soon as a keychain runs.
      const place = service && !(isSafe && known) && (await toKeychain(service, text)) ? inKeychain : (kept ?? text);
      if (place !== kept) await writeWhole(file, place, { mode: 0o600 });
      return Buffer.from(text, 'base64');
    });
  }

  const theKey = () =>
    (key ??= findKey().catch((failure: unknown) => {
      key = undefined;
      throw failure;
    }));

  return {
    /**
     * Whether the key lies in the system's keychain. Where it does not, whoever reads the person's files can open what
     * is sealed.
     */
    async usesKeychain(): Promise<boolean> {
      await theKey();
      return (await readFile(join(folder, 'secrets.key'), 'utf8')).trim() === inKeychain;
    },
    async seal(text: string): Promise<Buffer> {
      const nonce = randomBytes(nonceBytes);
      const cipher = createCipheriv(algorithm, await theKey(), nonce);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
    },
    /** Fails when it was sealed elsewhere, or changed since. */
    async open(sealed: Uint8Array): Promise<string> {
      const bytes = Buffer.from(sealed);
      const cipher = createDecipheriv(algorithm, await theKey(), bytes.subarray(0, nonceBytes));
      cipher.setAuthTag(bytes.subarray(nonceBytes, nonceBytes + proofBytes));
      return Buffer.concat([cipher.update(bytes.subarray(nonceBytes + proofBytes)), cipher.final()]).toString('utf8');
    },
  };
}

export type Sealer = ReturnType<typeof createSealer>;

const account = 'secrets';

/** Loaded when first needed: it is a binary, and most launches hold no secret. */
async function entryOf(service: string) {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  // Linux has a second store, which forgets all at every restart.
  return new AsyncEntry(service, account, { linux: { store: 'secret-service' } });
}

async function fromKeychain(service: string): Promise<string | undefined> {
  try {
    return (await (await entryOf(service)).getPassword()) ?? undefined;
  } catch (cause) {
    throw new Refusal('The system’s keychain did not open. Unlock it, then try again.', { cause });
  }
}

async function toKeychain(service: string, text: string): Promise<boolean> {
  try {
    const entry = await entryOf(service);
    await entry.setPassword(text);
    return (await entry.getPassword()) === text;
  } catch {
    return false; // none runs here
  }
}
