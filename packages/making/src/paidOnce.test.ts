/*
 * Takes every paid road of the testkit through a number of seeded wishes and counts, in the ledger
 * of a local test service, the charges whose key the wish has sent. A wish first lives through one
 * to four launches that may die at a rolled step, then gets up to thirty that can pay and do not
 * die. All wishes share one house and one footage folder, but each has its own project and its own
 * set of sent keys, so ten of them can run side by side.
 */
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';
import {
  beginLife,
  type Life,
  makeFootage,
  makeProject,
  ownKey,
  type PaidRoad,
  paidRoads,
} from './paidRoads.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let root: string;

beforeAll(async () => {
  useOwnFfmpeg();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  root = await mkdtemp(join(tmpdir(), 'vna-once-'));
  house = await openHouse({ scale: 0.1 });
  const rich = { credits: 1e9 };
  await tell('purses', { keys: { [ownKey]: { usd: 1e6 } }, plans: { ada: rich, studio: rich } });
  await makeFootage(join(root, 'footage'));
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await house.close();
  await rm(root, { recursive: true, force: true, maxRetries: 5 });
});

const tell = async (what: string, wish: object) =>
  fetch(`${house.address}/dev/${what}`, { method: 'POST', body: JSON.stringify(wish) });

/** The same numbers for the same seed. */
function dice(seed: number) {
  // The seed is raised by one because a product with zero would start seed 0 at state 0.
  let state = Math.imul(seed + 1, 2_654_435_761);
  return (sides: number) => {
    // `>>> 0` keeps the state between 0 and 2 ** 32 - 1, so a roll of 4 gives 0 to 3 and never 4.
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

type Circumstances = Pick<Life, 'owner' | 'hasKey' | 'hasCredits'> & {
  /** What it is the last to send, hear or file away. Then it is dead, and does not even tidy up. */
  lastStep: number;
};

/** A wish that is begun, killed and tried again under changing circumstances until it comes true. */
async function follow(seed: number, { ask, charges, isOwned, route }: PaidRoad) {
  const roll = dice(seed);
  const wish = { project: join(root, randomUUID()), id: randomUUID() };
  await makeProject(wish.project, join(root, 'footage'));
  // Shared by all lives of the wish, so that a charge under the key of a dead launch still counts.
  const sent = new Set<string>();

  async function press({ lastStep, owner, ...rest }: Circumstances): Promise<boolean> {
    let steps = 0;
    let die: () => void;
    const death = new Promise<false>((settle) => (die = () => settle(false)));
    const app = beginLife({
      ...{ ...rest, owner, address: house.address, token: house.tokenOf(owner), sent: (key) => sent.add(key) },
      async step() {
        // With `lastStep` 3 the first three steps pass and the fourth never returns; with 0
        // nothing gets past the first.
        if (++steps <= lastStep) return;
        die();
        // Never settles, so that no `catch` or `finally` behind it runs, just as in a process that
        // was killed.
        await new Promise(() => undefined);
      },
    });
    const made = ask(app, wish).catch(() => false);
    const isDone = await Promise.race([death, made]);
    // Only a launch that outlived its steps is told to stop. An abort would wake a dead one and
    // let it tidy up.
    if (steps <= lastStep) app.stop.abort();
    const ledger = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { key: string }[];
    const paid = ledger.filter(({ key }) => sent.has(key)).length;
    expect(paid, `charges for wish ${seed}`).toBeLessThanOrEqual(charges);
    if (isDone) expect(paid, `charges for wish ${seed}`).toBe(charges);
    return isDone;
  }

  for (let lives = 1 + roll(4); lives > 0; lives--) {
    if (roll(2)) await tell('orders', { path: route, ...troubles[roll(troubles.length)] });
    const owner = isOwned || roll(4) ? 'ada' : 'studio';
    const hasKey = isOwned || roll(2) > 0;
    await press({ owner, hasKey, hasCredits: roll(3) > 0, lastStep: roll(16) });
  }
  // Whoever has paid is back in the end, and the service gets over its troubles.
  for (let left = 30; left > 0; left--) {
    // The accounts take turns, 30 being for the studio and 29 for ada, so whichever of them has
    // paid is soon back.
    const owner = isOwned || left % 2 ? 'ada' : 'studio';
    if (await press({ owner, hasKey: true, hasCredits: true, lastStep: Infinity })) return;
  }
  expect.unreachable(`wish ${seed} never came true`);
}

test.each(Object.entries<PaidRoad>(paidRoads))(
  '%s is paid once, whoever is killed at any step and tries again with other credits, keys and accounts',
  async (_name, road) => {
    for (let seed = 0; seed < road.tries; seed += 10)
      await Promise.all(Array.from({ length: Math.min(10, road.tries - seed) }, (_, one) => follow(seed + one, road)));
  },
  120_000,
);
