/*
 * Orders media in the film app from a local service and checks the result on the screen, in the
 * film's folder and in the service's ledger. One service runs for all tests here, while each test
 * gets a new workbench and asks it for the film anew. Results arrive late, so most checks are
 * repeated until they hold.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createWorkbench, openFilm } from '../bench/workbench.ts';
import { openHouse } from '../dev/service/house.ts';

/**
 * The ledger lives in this service, so a paid order in an earlier test would show up in the exact
 * lists that a later one compares.
 */
let house: Awaited<ReturnType<typeof openHouse>>;
let bench: ReturnType<typeof createWorkbench>;
let film: string;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());
beforeEach(async () => {
  bench = createWorkbench();
  film = join(await bench.films(['Ferry']), 'Ferry');
});
afterEach(() => bench.close());

/**
 * A check has to throw to be tried again; returning false would count as an answer.
 */
const until = <Answer>(check: () => Promise<Answer>) => vi.waitFor(check, { timeout: 90_000, interval: 100 });
const order = (what: object) => fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(what) });
/** What was paid for, but for words of recordings that come in. */
const charges = async () => {
  const all = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string }[];
  return all.map(({ item }) => item).filter((item) => !item.includes('transcriptions'));
};
const made = async (name: RegExp) => (await readdir(join(film, 'assets'))).filter((file) => name.test(file));
const services = () => ({ VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' });

async function kill({ page, pid }: { page: Page; pid: number }) {
  process.kill(pid, 'SIGKILL');
  // Signal 0 sends nothing and throws once the process is gone. Waiting for that keeps a second
  // app from starting while the first still runs.
  await until(async () => expect(() => process.kill(pid, 0)).toThrow());
  await page.close();
}

test('a clip made for a gap stands in it, and a picture comes though the app was killed; each is paid once', async () => {
  let app = await bench.openApp({ env: services() });
  await openFilm(app.page, 'Ferry');
  // Between the lighthouse and the fjord.
  const clip = (name: string) =>
    app.page.getByRole('gridcell', { name }).or(app.page.locator(`[data-clip]`, { hasText: name }));
  const [before, after] = [
    await clip('The lighthouse').first().boundingBox(),
    await clip('Fjord from').first().boundingBox(),
  ];
  // Clicks the middle of the gap: if one clip ends at 180 pixels and the next starts at 260, the
  // click lands at 220.
  await app.page.mouse.click((before!.x + before!.width + after!.x) / 2, before!.y + before!.height / 2);
  await app.page.getByRole('textbox', { name: 'What it shall be' }).fill('The boat rounds the point');
  await app.page.keyboard.press('Enter');
  await app.page.locator('[data-landing]').waitFor();
  await app.page.getByRole('textbox', { name: 'What it shall be' }).waitFor({ state: 'detached' });
  // Its place is known to whoever opens the film next.
  await app.page.reload();
  await clip('The boat rounds the point').waitFor();
  const { 0: name } = await until(async () => {
    const files = await made(/^Zentrik video \w{8}\.mp4$/);
    expect(files).toHaveLength(1);
    return files;
  });
  // The file can be in the folder before the film refers to it, hence a second wait. Its name
  // contains spaces, which stand as %20 in the film, so it is encoded before the search.
  const html = await until(async () => {
    const page = await readFile(join(film, 'index.html'), 'utf8');
    expect(page).toContain(encodeURI(name!));
    return page;
  });
  // As long as the gap, not as the clip.
  expect(/<video[^>]*The boat rounds the point[^>]*>/.exec(html)?.[0]).toMatch(/data-start="10".*data-duration="4"/);

  await app.page.getByRole('textbox', { name: 'Message' }).click();
  await app.page.keyboard.type('call media.find {"kind":"sound","query":"a ship horn"}');
  await app.page.keyboard.press('Enter');
  const card = app.page.locator('[data-run-id]').last();
  await until(async () => expect(await card.getAttribute('data-state')).toBe('done'));
  expect(await card.innerText()).toContain('assets/sfx/a ship horn.mp3');

  // Holds the picture back for 3 seconds, so that the app can be killed after the charge is in the
  // ledger but before the file has come.
  await order({ path: '/made/', how: 'delay', seconds: 3 });
  await app.page.getByRole('button', { name: 'Make', exact: true }).click();
  await app.page.getByRole('textbox', { name: 'What it shall be' }).fill('A picture of the fjord before anyone is up');
  await app.page.keyboard.press('Enter');
  await until(async () => expect(await charges()).toEqual(['/v3/models/videos', '/v3/images']));
  await kill(app);

  app = await bench.openApp({ env: services() });
  await openFilm(app.page, 'Ferry');
  await until(async () => expect(await made(/^Zentrik image/)).toHaveLength(1));
  await app.page.getByRole('region', { name: 'Media' }).getByText('Zentrik image').first().waitFor();
  // A picture ordered again after the restart would add a second images entry here.
  expect(await charges()).toEqual(['/v3/models/videos', '/v3/images']);
});

test('without the services nothing of it is there', async () => {
  const { page } = await bench.openApp();
  await openFilm(page, 'Ferry');
  // The counts below do not wait, so they would also find zero on a page still loading; the Import
  // button shows that the shelf is up.
  await page.getByRole('region', { name: 'Media' }).getByRole('button', { name: 'Import' }).waitFor();
  expect(await page.evaluate('desktop.assetCreation.kinds()')).toEqual([]);
  expect(await page.getByText('generate on a new track').count()).toBe(0);
  expect(await page.locator('[data-make-media], [data-creation-tiles]').count()).toBe(0);
});
