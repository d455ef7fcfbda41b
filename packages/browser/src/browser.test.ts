/*
 * Tries pages in a real browser: what scripts answer, and what happens on a hang, a crash and
 * closing. The tests share one browser but each opens its own page; the last starts a browser of
 * its own because it closes it.
 */
import { existsSync } from 'node:fs';

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';

import { openPage } from './page.ts';
import { type Browser, startBrowser } from './startBrowser.ts';

let browser: Browser;
beforeAll(async () => {
  browser = await startBrowser();
});
afterAll(() => browser.close());

const size = { width: 64, height: 48 };

test('a script answers its value, its promise or its failure', async () => {
  const page = await openPage(browser, size);
  await page.go('data:text/html,<body style="margin:0"><p>hello');
  expect(await page.run('Promise.resolve([innerWidth, document.querySelector("p").textContent])')).toEqual([
    64,
    'hello',
  ]);
  await expect(page.run('missing.field')).rejects.toThrow('missing is not defined');
  // Counts on nothing listening at port 1 of this machine.
  await expect(page.go('http://127.0.0.1:1/')).rejects.toThrow('did not load');
});

test('a page that hangs is stopped and answers again', async () => {
  const page = await openPage(browser, { ...size, timeoutMs: 300 });
  // The browser reports console calls only once Runtime is enabled; without this `spins` would
  // never resolve.
  await page.session.send('Runtime.enable');
  const spins = new Promise((told) => page.session.on('Runtime.consoleAPICalled', told));
  // Set only after the page is open, so that opening runs on real time and the time limit of the
  // next call on the faked clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const hanging = page.run('console.log(0); for (;;);');
  // The log comes right before the endless loop, so the clock moves on only once the script is
  // running.
  await spins;
  vi.advanceTimersByTime(300);
  await expect(hanging).rejects.toThrow('did not answer');
  // The same page answers, which shows that the loop was stopped and not merely given up on.
  expect(await page.run('1 + 1')).toBe(2);
});

test('a crash ends open calls, and the next page works', async () => {
  const page = await openPage(browser, size);
  const open = page.run('new Promise(() => {})');
  // The crash also fails this call itself; the empty catch keeps that from being an unhandled
  // rejection.
  page.session.send('Page.crash').catch(() => {});
  await expect(open).rejects.toThrow('crashed');
  await expect(page.run('1')).rejects.toThrow('crashed');
  // Only a new load revives a crashed page; the run before it is still refused.
  await page.go('data:text/html,back');
  expect(await page.run('document.body.textContent')).toBe('back');
  expect(await (await openPage(browser, size)).run('2')).toBe(2);
});

test('closing leaves no private folder, and open calls fail', async () => {
  const own = await startBrowser();
  const page = await openPage(own, size);
  // The expectation is attached before closing, so the rejection already has a handler when it
  // comes.
  const open = expect(page.run('new Promise(() => {})')).rejects.toThrow(/gone|ended/);
  await own.close();
  await open;
  expect(existsSync(own.profile)).toBe(false);
});
