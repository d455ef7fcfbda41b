/*
 * Plays a whole stream from the connection form to finished clip, with a local OBS server and a
 * local house in place of the outside services. Both open before the app, because their addresses
 * reach it through its environment. The test then steers both ends: `obs` starts, shouts and
 * stops, `twitch` posts chat orders to the house, and the page shows what the app made of them.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openObs } from '../dev/obs/obs.ts';
import { openHouse } from '../dev/service/house.ts';
import { type AppInTab, openAppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let folder: string;
let house: Awaited<ReturnType<typeof openHouse>>;
let obs: Awaited<ReturnType<typeof openObs>>;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'obs-'));
  house = await openHouse();
  obs = await openObs({ folder, password: 'right', replaySeconds: 0 });
  const env = { VANTORA_OBS_ADDRESS: obs.address, VANTORA_TWITCH_SITE: `${house.address}/twitch` };
  app = await openAppInTab({}, { env });
});
afterAll(async () => {
  // Optional calls let the teardown run on when `beforeAll` failed halfway and some of these were
  // never assigned.
  await app?.close();
  await obs?.quit();
  await house?.close();
  await rm(folder, { recursive: true, force: true });
});

const twitch = (order: object) =>
  fetch(`${house.address}/dev/twitch`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(order),
  });

test('from the form to a clip that is a project with its words on it', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Stream clips' }).click();
  const panel = page.getByRole('dialog', { name: 'Stream clips' });
  await panel.getByLabel('Twitch channel').fill('twitch.tv/HolmFerries');
  await panel.getByLabel('OBS WebSocket password').fill('wrong');
  await panel.getByRole('button', { name: 'Connect' }).click();
  await panel.getByRole('alert').filter({ hasText: 'OBS doesn’t take this password' }).waitFor();
  await panel.getByLabel('OBS WebSocket password').fill('right');
  await panel.getByRole('button', { name: 'Connect' }).click();
  await panel.getByText('Press Start Streaming').waitFor();

  obs.stream.start();
  // Seeing zero moments proves that the app has noticed the stream before the clock below starts.
  await panel.getByText('0 moments').waitFor();
  await wait(12_000);
  obs.shout();
  // The shout and the twenty messages come together, 12 seconds in, and must count as one moment:
  // the heading below expects 1 clip, not 2.
  await twitch({ say: { text: 'KEKW', times: 20 } });
  await wait(3000);
  obs.stream.stop();
  await panel.getByRole('heading', { name: '1 clip from your stream' }).waitFor();
  await panel.getByRole('button', { name: 'Wait for it' }).click();

  const film = page.locator('iframe').first().contentFrame();
  await expect.poll(() => film.getByText('twitch.tv/holmferries').count()).toBe(1);
  await expect.poll(() => film.locator('video').count()).toBe(1);
});
