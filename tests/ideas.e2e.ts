/*
 * Tries the wall of ideas, a banner with hostile markup and the dropping of files, all in one app
 * that talks to a local service. The order of the setup matters: the foreign host must listen
 * before its port can go into the banner, the banner must be ordered from the service before the
 * app asks for flags, and the app needs the service's address when it opens. Whatever reaches the
 * foreign host is kept in a list that the banner test expects to be empty.
 */
import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

/** A host that is not the library's, and what it was asked for. */
const asked: string[] = [];
const away = createServer(({ url = '' }, answer) => {
  asked.push(url);
  // Each request gets an empty answer, since one left open would hold up the closing of the
  // server.
  answer.end();
});

/** It tries what a banner may not: the app's bridge, scripts of its own, and other hosts. */
const hostile = (host: string) => ({
  featureFlag: 'desktop-podcast',
  label: 'A banner of a stranger',
  html: `<meta http-equiv="refresh" content="0;url=${host}/refresh"><h2>Win a prize</h2>
    <script>parent.postMessage('script', '*'); parent.desktop.projects.list()</script>
    <img src="x" onerror="parent.postMessage('handler', '*')">
    <img src="${host}/picture"><iframe src="${host}/frame"></iframe>
    <button data-action="use">Use it</button>`,
  prefill: { ability: 'podcast', text: 'Cut the episode.' },
});

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab;
beforeAll(async () => {
  // Port 0 lets the system choose a free port, which address() can tell only once the server
  // listens.
  await new Promise<void>((listening) => away.listen(0, '127.0.0.1', listening));
  const banner = hostile(`http://127.0.0.1:${(away.address() as AddressInfo).port}`);
  house = await openHouse();
  // The payload is a JSON string inside JSON: the banner is encoded here and once more with the
  // order.
  const flags = { 'desktop-launch-banner': { enabled: true, metadata: { payload: JSON.stringify(banner) } } };
  const order = { path: '/flags', how: 'refuse', status: 200, times: 99, body: { flags } };
  await fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(order) });
  app = await openAppInTab(
    { Frames: 'frames' },
    {
      env: {
        VANTORA_SIGNIN_SITE: house.address,
        VANTORA_FLAGS_HOST: house.address,
        VANTORA_TEST_ACCOUNT: 'ada',
        VANTORA_TEST_KEYCHAIN: '1',
      },
    },
  );
});
afterAll(async () => {
  await app?.close();
  await house?.close();
  away.close();
});

/**
 * Gives the key of the topmost card that lies wholly within the feed's visible box. A card cut by
 * the upper or lower edge does not count, and with none left the answer is undefined, which the
 * caller polls past.
 */
const shownFirst = (page: Page) =>
  page.locator('[data-riff-feed]').evaluate((feed) => {
    const { bottom, top } = feed.getBoundingClientRect();
    const cells = [...feed.querySelectorAll<HTMLElement>('[data-feed-mounted=true]')];
    // After a jump the cards of the place before are still there for a moment.
    const seen = cells.filter((cell) => {
      const box = cell.getBoundingClientRect();
      return box.top >= top && box.bottom <= bottom;
    });
    // Cards are ordered by their place on the screen, which need not be their order in the
    // document; of two at the same height the first in the document wins.
    return seen.toSorted((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)[0]?.dataset.feedKey;
  });

test('a thousand ideas scroll with few of them there, keep their place, and go into the prompt', async () => {
  const page = app.page();
  await page.getByRole('tab', { name: 'Inspiration' }).click();
  const feed = page.locator('[data-riff-feed]');
  await feed.locator('[data-feed-mounted=true]').first().waitFor();
  // Walks the whole feed within the page in steps of 2,500 pixels and keeps the greatest number of
  // cells met at one stop. The height is read anew at each step, so a feed that grows on the way
  // is still walked to its end.
  const most = await feed.evaluate(async (element) => {
    let cells = 0;
    for (let top = 0; top < element.scrollHeight; top += 2_500) {
      element.scrollTo(0, top);
      // One frame may pass before the feed has answered the scroll, so the count waits for a
      // second.
      await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
      cells = Math.max(cells, element.querySelectorAll('[data-feed-cell]').length);
    }
    // The feed is left far from its top, or keeping the place could not be told from starting
    // again.
    element.scrollTo(0, 20_000);
    return cells;
  });
  expect(most).toBeLessThan(200);

  await expect.poll(() => shownFirst(page)).toBeTruthy();
  const first = await shownFirst(page);
  await page.getByRole('tab', { name: 'Projects' }).click();
  await page.getByRole('tab', { name: 'Inspiration' }).click();
  await expect.poll(() => shownFirst(page)).toBe(first);

  const card = page.locator(`[data-feed-key="${first}"]`);
  const add = card.getByRole('button', { name: /^Add to prompt/ });
  // The wall may still be drawing itself anew under the pointer.
  await expect.poll(() => card.hover().then(() => add.count())).toBe(1);
  await add.click();
  await expect.poll(() => page.getByRole('textbox').first().locator('[data-pill-key]').count()).toBe(1);

  // The agent is led to the idea's code, which has come into the project.
  await page.getByRole('textbox').first().press('Enter');
  // The log may not exist before the agent has run; a failed read counts as empty text, and the
  // poll goes on.
  await expect.poll(() => readFile(app.agentLog, 'utf8').catch(() => '')).toContain('.vantora/refs/moments/');
  // The next test reloads the page and looks for the banner and the prompt on Home.
  await page.getByRole('button', { name: 'Home' }).first().click();
});

test('a banner reaches nothing but Home’s prompt', async () => {
  const page = app.page();
  // Such a script runs in a new document before the page's own scripts, so the listener is there
  // before the banner can speak. It does nothing for the page already open, hence the reload.
  await page.addInitScript(() => {
    const { told } = Object.assign(window, { told: [] as unknown[] });
    addEventListener('message', ({ data }) => told.push(data));
  });
  await page.reload();
  const banner = page.frameLocator('iframe[title="A banner of a stranger"]');
  await banner.getByRole('button', { name: 'Use it' }).click();
  await expect.poll(() => page.getByRole('textbox').first().textContent()).toContain('Cut the episode.');
  // The banner's button has worked by now, so its markup was there, and still neither the refresh,
  // the picture nor the frame has asked the foreign host for anything.
  expect(asked).toEqual([]);
  // Of all that it says only the app's own script has spoken.
  const told = await page.evaluate(() => (window as unknown as { told: unknown[] }).told);
  // The banner's script and its error handler would each post a plain string, which tells them
  // from the other messages.
  expect(told.filter((one) => typeof one === 'string')).toEqual([]);
});

test('over the banners a file goes where it always goes; of a folder a tab says that it cannot know it', async () => {
  const session = await mkdtemp(join(tmpdir(), 'Episode 12 '));
  await mkdir(join(session, 'camera'));
  await copyFile('dev/films/frames/assets/numbered.mp4', join(session, 'camera/ingrid.mp4'));
  await writeFile(join(session, 'guests.txt'), 'Ingrid');
  const page = app.page();
  // The page's own mouse cannot carry files from the disk, so the drag is sent over the DevTools
  // protocol with real paths.
  const hand = await page.context().newCDPSession(page);
  async function drop(file: string) {
    const data = { items: [], files: [file], dragOperationsMask: 1 };
    const drag = (type: 'dragEnter' | 'dragOver' | 'drop', x: number, y: number) =>
      hand.send('Input.dispatchDragEvent', { type, x, y, data });
    // The drag is over the window before the drop region is measured, and boundingBox waits for
    // that region to be there.
    await drag('dragEnter', 500, 300);
    await drag('dragOver', 500, 300);
    const { x, y } = (await page.getByRole('region', { name: 'Drop a recording session' }).boundingBox())!;
    // Eighty pixels in from the corner, the pointer is inside the region and not on its edge.
    for (const type of ['dragOver', 'drop'] as const) await drag(type, x + 80, y + 80);
  }
  await drop(join(session, 'guests.txt'));
  await expect.poll(() => page.getByRole('textbox').first().textContent()).toContain('guests.txt');
  await drop(session);
  await page.getByText('Drop the recording session on the window of Vantora.').waitFor();
  await rm(session, { recursive: true });
});
