/*
 * Stores one sealed file per account and remembers in memory what each held. A read goes to the
 * file when nothing is remembered or the memory has run out; saving and removing change the file
 * first, then the memory. Callers can tell three outcomes apart: a key, null for none, and
 * `unreadable` for a file that could not be opened or understood.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import type { Sealer } from '@vantora/system/secrets/sealer.ts';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { hashOf } from './payer.ts';

const record = z.object({ key: z.string().min(1), owner: z.string() });
type SavedKey = z.infer<typeof record> | null | 'unreadable';

/** A keychain that was locked may be open by then. */
const unreadableMs = 60_000;

/** The API keys that people pay with beside their plans: one for each account, sealed, and for that account alone. */
export function savedKeyStore(folder: string, sealer: Pick<Sealer, 'open' | 'seal'>, now: () => Epoch = Date.now) {
  const known = new Map<string, { value: SavedKey; until: Epoch }>();
  const path = (owner: string) => join(folder, `${hashOf(owner)}.key`);
  // A key, or the lack of one, is remembered until `save` or `remove` changes it; a failure for
  // one minute, after which the file is tried again.
  const keep = (owner: string, value: SavedKey) =>
    void known.set(owner, { value, until: value === 'unreadable' ? now() + unreadableMs : Infinity });

  async function load(owner: string): Promise<SavedKey> {
    try {
      const sealed = await unlessMissing(readFile(path(owner)));
      if (!sealed) return null;
      const saved = record.parse(JSON.parse(await sealer.open(sealed)));
      // The owner is sealed in with the key, so a file copied to another account's name does not
      // pass. The throw ends in the catch below, as `unreadable`.
      if (saved.owner !== owner) throw new Error('Not this account’s key');
      return saved;
    } catch (failure) {
      console.warn('[zentrik key] saved key unreadable:', (failure as Error).name); // its words could quote the key
      return 'unreadable';
    }
  }

  return {
    async read(owner: string): Promise<SavedKey> {
      const before = known.get(owner);
      if (before && before.until > now()) return before.value;
      const value = await load(owner);
      keep(owner, value);
      return value;
    },
    async save(owner: string, key: string): Promise<void> {
      // When sealing or writing fails, `keep` is not reached and the memory still tells what it
      // told before.
      await writeWhole(path(owner), await sealer.seal(JSON.stringify({ key, owner })), { mode: 0o600 });
      keep(owner, { key, owner });
    },
    async remove(owner: string): Promise<void> {
      // With `force` a missing file is no failure, so removing twice is fine.
      await rm(path(owner), { force: true });
      keep(owner, null);
    },
  };
}
