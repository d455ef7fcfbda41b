/*
 * One test takes a film through the app in a browser tab: signing in, connecting a channel,
 * exporting and publishing, and then asks the house how many posts it got. The house starts first
 * because its address goes into the app's environment, and it is closed last. Sign-in opens as a
 * page in the same browser context, while the address for connecting the channel comes through a
 * file, which `allow` reads. The steps share one page and build on each other, so their order
 * matters.
 */
import { readdir, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let house: Awaited<ReturnType<typeof openHouse>>;
const addresses = join(tmpdir(), `vantora-opened-${process.pid}`);

beforeAll(async () => {
  house = await openHouse();
  const env = {
    ...{ VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_KEYCHAIN: '1' },
    VANTORA_DESKTOP_OPEN_URL_FILE: addresses,
  };
  app = await openAppInTab({ Ferry: 'frames' }, { env });
});
afterAll(async () => {
  await app?.close();
  await house?.close();
});

/** What the person does in their own browser: says yes on the platform's page. */
async function allow() {
  // The file is read anew at each call and its last line wins. Without `trim`, a final line break
  // would make that last entry an empty string.
  const opened = () => readFile(addresses, 'utf8').then((text) => text.trim().split('\n').at(-1)!);
  await expect.poll(() => opened().catch(() => ''), { timeout: 10_000 }).toContain('/consent');
  const page = await (await fetch(await opened())).text();
  // In the page's source an `&` inside a link is written `&amp;`. So `?a=1&amp;ticket=2` has to
  // become `?a=1&ticket=2`, or the parameter would arrive as `amp;ticket`.
  await fetch(/href="([^"]+ticket=[^"]+)"/.exec(page)![1]!.replaceAll('&amp;', '&'));
}

test('a film is exported, its channel connected, and it goes out once; the calendar shows it', async () => {
  const page = app.page();
  await page.getByRole('navigation', { name: 'Projects' }).getByRole('button', { name: 'Sign in' }).click();
  // Where the app is busy, its answer comes too late for the browser to let a page open by itself.
  const openPage = page.getByRole('dialog').getByText('Open the page');
  await openPage.waitFor();
  // The wait begins before the click, since a page that opens at once would be missed by a later
  // one.
  const opened = page.context().waitForEvent('page');
  await openPage.click();
  const site = await opened;
  await site.getByRole('button', { name: /Ada Holm/ }).click();
  await site.getByRole('heading', { name: "You're connected" }).waitFor();
  await site.close();
  await page.getByRole('main').getByRole('listitem').first().getByRole('button').first().click();
  await page.getByRole('button', { name: 'Play', exact: true }).first().waitFor(); // Home has a button of that name
  await page.getByRole('button', { name: 'Publish', exact: true }).click();
  const panel = page.getByRole('region', { name: 'Publish' });
  await panel.getByRole('button', { name: 'Connect YouTube' }).click();
  await allow();
  await panel.getByRole('textbox', { name: 'Title' }).fill('Numbers on the water');
  await panel.getByRole('button', { name: 'Publish to YouTube' }).click();
  await panel.getByText('Choose one. YouTube needs to know.').waitFor();
  await panel.getByRole('radio', { name: 'No' }).click();
  await panel.getByRole('button', { name: 'Publish to YouTube' }).click();
  await panel.getByRole('heading', { name: 'Export it first' }).waitFor();
  await panel.getByRole('button', { name: 'Back to export' }).click();
  await page.getByRole('button', { name: /^Export (MP4|MOV)/ }).click();
  // The folder may not exist yet, which counts as empty. A name ending in `.mp4` does not prove
  // that the export is over, hence the next wait.
  await expect.poll(async () => (await readdir(app.exports).catch(() => [])).join()).toContain('.mp4');
  await page.getByText('Exporting now').waitFor({ state: 'hidden' });

  await page.getByRole('button', { name: /^Publish/ }).click();
  // What was written before is still there.
  expect(await panel.getByRole('textbox', { name: 'Title' }).inputValue()).toBe('Numbers on the water');
  await panel.getByRole('button', { name: 'Publish to YouTube' }).click();
  await panel.getByRole('heading', { name: 'It’s on YouTube' }).waitFor();

  await page.getByRole('button', { name: 'Home', exact: true }).click();
  await page.getByRole('navigation', { name: 'Projects' }).getByRole('button', { name: 'Publish' }).click();
  await page.getByRole('button', { name: /^Numbers on the water, published/ }).click();
  await page.getByRole('dialog', { name: 'Numbers on the water' }).getByText('views').waitFor();
  // The publish button was pressed three times, but the first two presses ended in a question and
  // in a request to export.
  expect(await (await fetch(`${house.address}/dev/posts`)).json()).toHaveLength(1);
});
