/*
 * Sets up what a test of paid making needs: a local house that plays the service, a temporary
 * project with an `assets` folder, and a payer tied to both. The returned `parts` go into the code
 * under test, while `spent` and `cost` read the house's ledger afterwards. Whoever opens it has to
 * call `close`.
 */
import { openPayer } from '@vantora/account/paying/openPayer.ts';
import { planCreditsPerCost } from '@vantora/studio-contracts/account/credits.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { copyFile, mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import { openHouse } from '../../../dev/service/house.ts';
import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';

/**
 * The maker's services, a project, and somebody whose plan pays for all that is made for it. `newest`: with the computer's own
 * FFmpeg, for work that the copy of the app cannot do.
 */
export async function openMaking({ newest = false } = {}) {
  if (!newest) useOwnFfmpeg();
  const house = await openHouse({ scale: 0.25 });
  const project = await mkdtemp(join(tmpdir(), 'making-'));
  await mkdir(join(project, 'assets'));
  const access = async () => house.access();
  const payer = openPayer({
    access,
    address: async () => house.address,
    ownKey: async () => undefined,
    keyRejected: () => undefined,
    // The plan may spend on every feature that a paid route names, so no route is turned down for
    // lack of one.
    plan: async () => ({
      ...{ subscribed: true, canPay: true, free: new Set(), left: 9 },
      spend: new Set(Object.values(paidRoutes).flatMap(({ feature }) => feature)),
    }),
    forgetPlan: () => undefined,
    confirmed: async () => true,
  });
  const tell = (what: 'orders' | 'purses', wish: object) =>
    fetch(`${house.address}/dev/${what}`, { method: 'POST', body: JSON.stringify(wish) });
  // Awaited before anything is returned, so the credits are there before a test's first order.
  await tell('purses', { plans: { ada: { credits: 1e6 } } });
  // Read anew at each call, so it includes what was charged since the last one.
  const ledger = async () =>
    (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string; usd: number }[];

  return {
    project,
    access,
    tell,
    parts: {
      payer: () => payer,
      serviceAddress: async () => house.address,
      // Copies into this test's own project, whichever folder is passed; a file of the same name
      // is overwritten.
      async importFile(_project: Folder, file: string, name: string): Promise<ProjectPath> {
        await copyFile(file, join(project, 'assets', name));
        return `assets/${name}`;
      },
      pausesMs: [1],
    },
    /** What was charged, by route. */
    spent: async () => (await ledger()).map(({ item }) => item),
    /** All of it, in credits of the plan. */
    cost: async () => Math.round((await ledger()).reduce((sum, { usd }) => sum + usd * planCreditsPerCost, 0)),
    // Also takes back the environment values stubbed through `vi`, which would otherwise reach
    // later tests in the same file.
    async close() {
      vi.unstubAllEnvs();
      await house.close();
      await rm(project, { recursive: true, force: true });
    },
  };
}
