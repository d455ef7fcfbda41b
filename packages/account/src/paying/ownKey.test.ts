/*
 * Checks how a person's key is saved, read, turned away and removed, with a real folder on disk
 * and a local service. `newKeys` makes the folder and can order trouble for the account check; its
 * `launch` opens the keys over that same folder as often as a test likes, each time with nothing
 * remembered in memory, as after a restart.
 */
import { createSealer } from '@vantora/system/secrets/sealer.ts';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { createOwnKey } from './ownKey.ts';

const good = 'zk_ada_0000000000000001';
let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());

async function newKeys({
  hasKeychain = true,
  ...order
}: { hasKeychain?: boolean; how?: string; status?: number } = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'vna-key-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const person = { owner: 'ada' as string | undefined };
  const changed = vi.fn();
  const launch = (address = house.address) =>
    createOwnKey({
      folder: join(folder, 'keys'),
      keychain: { ...createSealer({ folder }), isAvailable: async () => hasKeychain },
      owner: async () => person.owner,
      address: async () => address,
      changed,
    });
  // Applies to the account route that a key is checked against, so the trouble strikes during the
  // save.
  if (order.how)
    await fetch(`${house.address}/dev/orders`, {
      method: 'POST',
      body: JSON.stringify({ path: '/v3/account', ...order }),
    });
  return { changed, folder, launch, person };
}

// The blank and the two words are turned down before the service is asked. "zk_unknown_000" has a
// valid form, so it takes the service to call it invalid.
test.each([
  { key: '  ', reason: 'empty' },
  { key: 'zk_unknown_000', reason: 'invalid' },
  { key: 'two words', reason: 'invalid' },
  { key: good, reason: 'unsafe', hasKeychain: false },
  { key: good, reason: 'no_access', how: 'refuse', status: 403 },
  { key: good, reason: 'unavailable', how: 'refuse', status: 200 },
  { key: good, reason: 'offline', how: 'drop' },
])('a key is not saved: $reason', async ({ key, reason, ...trouble }) => {
  const { changed, launch } = await newKeys(trouble);
  expect(await launch().save(key)).toEqual({ at: 'refused', reason });
  expect(await launch().peek()).toBeNull();
  expect(changed).not.toHaveBeenCalled();
});

test('a key serves its own account, also after a restart, and stands in no file as text', async () => {
  const { changed, folder, launch, person } = await newKeys();
  // Blanks and the line break around the key are cut off before it is checked and stored.
  expect(await launch().save(` ${good}\n`)).toEqual({ at: 'saved', last4: '0001', usd: 20 });
  expect(changed.mock.calls).toEqual([[true]]);
  expect(await launch().read()).toBe(good);
  const [file] = await readdir(join(folder, 'keys'));
  // Latin-1 maps each byte to one character, so the key would show up even amid binary data.
  expect(await readFile(join(folder, 'keys', file!), 'latin1')).not.toContain('zk_ada');

  // The key stays stored for "ada"; another owner just does not see it.
  person.owner = 'bo';
  expect(await launch().peek()).toBeNull();
  person.owner = undefined;
  expect(await launch().save(good)).toEqual({ at: 'refused', reason: 'signed_out' });

  person.owner = 'ada';
  await fetch(`${house.address}/dev/purses`, { method: 'POST', body: JSON.stringify({ keys: { [good]: null } }) });
  // One launch is kept for the next two checks, because a rejection is remembered only in memory:
  // `status` hears of it, and `read` then withholds the key.
  const now = launch();
  expect(await now.status()).toEqual({ at: 'saved', last4: '0001', rejected: true });
  expect(await now.read()).toBeUndefined();
  await now.remove();
  expect(await launch().peek()).toBeNull();
});
