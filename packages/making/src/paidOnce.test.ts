import { openPayer } from '@vantora/account/paying/openPayer.ts';
import { request } from '@vantora/system/http/request.ts';
import { randomUUID } from 'node:crypto';
import { access, copyFile, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { createCreations } from './creations.ts';

const ownKey = 'zk_test_000000000001';
let house: Awaited<ReturnType<typeof openHouse>>;
let root: string;

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  root = await mkdtemp(join(tmpdir(), 'vna-once-'));
  house = await openHouse();
  const rich = { credits: 1e9 };
  await tell('purses', { keys: { [ownKey]: { usd: 1e6 } }, plans: { ada: rich, studio: rich } });
});
afterAll(async () => {
  await house.close();
  await rm(root, { recursive: true, force: true, maxRetries: 5 });
});

const tell = async (what: string, wish: object) =>
  fetch(`${house.address}/dev/${what}`, { method: 'POST', body: JSON.stringify(wish) });

interface Life {
  owner: string;
  hasKey: boolean;
  hasCredits: boolean;
  /** What it is the last to send, hear or file away. Then it is dead, and does not even tidy up. */
  lastStep: number;
}

/** One launch of the app. `sent` hears each idempotency key that leaves. */
function live({ hasCredits, hasKey, lastStep, owner }: Life, sent: Set<string>) {
  let steps = 0;
  let die: () => void;
  const death = new Promise<void>((settle) => (die = settle));
  const mortal =
    <Args extends unknown[], Answer>(act: (...args: Args) => Promise<Answer>) =>
    async (...args: Args): Promise<Answer> => {
      const step = async () => {
        if (++steps <= lastStep) return;
        die();
        await new Promise(() => undefined);
      };
      await step();
      const answer = await act(...args);
      await step();
      return answer;
    };

  const [address, token] = [house.address, house.tokenOf(owner)];
  const spend = new Set(['image']);
  const payer = openPayer({
    access: async () => ({ token, owner, named: null, zentrik: address, zentrikApi: address, snipfoldApi: address }),
    address: async () => address,
    keyRejected: () => undefined,
    ownKey: async () => (hasKey ? ownKey : undefined),
    plan: async () => ({ subscribed: true, canPay: hasCredits, spend, free: new Set(), left: 9 }),
    forgetPlan: () => undefined,
    confirmed: async () => true,
    fetch: mortal(async (link, options) => {
      const key = new Headers(options?.headers as Record<string, string>).get('idempotency-key');
      if (key) sent.add(key);
      return request(link, options);
    }),
  });
  const stop = new AbortController();
  const creations = createCreations({
    payer: () => payer,
    serviceAddress: async () => address,
    importFile: mortal(async (project, file, name) => {
      await copyFile(file, join(project, 'assets', name));
      return `assets/${name}`;
    }),
    changed: () => undefined,
    signal: stop.signal,
    pollMs: 1,
    pausesMs: [1],
  });
  return { creations, death, stop };
}

/** The same numbers for the same seed. */
function dice(seed: number) {
  let state = Math.imul(seed + 1, 2_654_435_761);
  return (sides: number) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  };
}

const usedUp = { how: 'refuse', status: 402, body: { error: { code: 'vna_usage_exhausted' } } };
const troubles = [
  { how: 'drop' },
  { how: 'cut' },
  { how: 'busy', seconds: 0 },
  { how: 'refuse', status: 500 },
  { how: 'refuse' },
  usedUp,
];

test('whoever is killed at any step, and tries again with other credits, keys and accounts, pays once', async () => {
  const ends = { killed: 0, ended: 0 };

  async function follow(seed: number) {
    const roll = dice(seed);
    const project = join(root, String(seed));
    await mkdir(join(project, 'assets'), { recursive: true });
    const sent = new Set<string>();
    const id = randomUUID();

    async function press(life: Life) {
      const { creations, death, stop } = live(life, sent);
      const made = creations.generate(project, { kind: 'image', prompt: 'Gulls' }, { id, via: 'ui' });
      const end = await Promise.race([death.then(() => 'killed' as const), made.then(() => 'ended' as const)]);
      const [row] = end === 'ended' ? await creations.list(project) : [];
      if (end === 'ended') stop.abort();
      ends[end]++;
      const ledger = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { key: string }[];
      const charges = ledger.filter(({ key }) => sent.has(key)).length;
      expect(charges, `charges for wish ${seed}`).toBeLessThanOrEqual(1);
      return row?.state === 'done' && { charges, files: row.files };
    }

    for (let lives = 1 + roll(4); lives > 0; lives--) {
      if (roll(2)) await tell('orders', { path: '/v3/images', ...troubles[roll(troubles.length)] });
      const owner = roll(4) ? 'ada' : 'studio';
      await press({ owner, hasKey: roll(2) > 0, hasCredits: roll(3) > 0, lastStep: roll(16) });
    }
    // Whoever has paid is back in the end, and the service gets over its troubles.
    for (let left = 30; left > 0; left--) {
      const life = { hasKey: true, hasCredits: true, lastStep: Infinity };
      const end = await press({ ...life, owner: left % 2 ? 'ada' : 'studio' });
      if (!end) continue;
      expect(end, `wish ${seed}`).toEqual({
        charges: 1,
        files: [expect.objectContaining({ path: end.files[0]!.path })],
      });
      await access(join(project, end.files[0]!.path));
      return;
    }
    expect.unreachable(`wish ${seed} never came true`);
  }

  for (let seed = 0; seed < 100; seed += 20)
    await Promise.all(Array.from({ length: 20 }, (_, one) => follow(seed + one)));
}, 60_000);
