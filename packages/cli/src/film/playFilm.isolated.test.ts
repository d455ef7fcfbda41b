import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { openPage } from '@vantora/browser/page.ts';
import { startBrowser } from '@vantora/browser/startBrowser.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { expect, test, vi } from 'vitest';

import { playFilm } from './playFilm.ts';

test('a film plays in a browser, and a saved change shows at the same moment', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantora-play-'));
  const file = join(folder, 'index.html');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc=s=64x36:d=3', '-pix_fmt', 'yuv420p', join(folder, 'a.mp4')]);
  writeFileSync(
    file,
    `<div data-composition-id="film" data-width="320" data-height="180" data-duration="3">
      <h1>Before</h1><video src="a.mp4" data-start="0" data-duration="3"></video></div>`,
  );
  const film = await playFilm(folder, { path: 'index.html', warn: () => {} });
  const browser = await startBrowser();
  try {
    const page = await openPage(browser, { width: 640, height: 400 });
    await page.go(film.address);
    const look = () =>
      page.run<{ title?: string; time?: number; video?: number; note: string }>(`(() => {
        const film = [...document.querySelectorAll('iframe')].find((frame) => !frame.style.opacity)?.contentWindow;
        const video = film?.document.querySelector('video')?.currentTime;
        const title = film?.document.querySelector('h1').textContent;
        return { title, video, time: film?.__player.getTime(), note: document.querySelector('p').textContent };
      })()`);
    const sees = (what: object) =>
      vi.waitFor(async () => expect(await look()).toMatchObject(what), { timeout: 120_000, interval: 50 });
    await sees({ title: 'Before', time: 0 });
    await page.run(`document.querySelector('button').click()`);
    await sees({ time: 3 });

    await page.run(
      `{ const slider = document.querySelector('input'); slider.value = 2; slider.dispatchEvent(new Event('input')) }`,
    );
    await vi.waitFor(async () => expect((await look()).video).toBeCloseTo(2, 1), { timeout: 120_000 });
    const text = readFileSync(file, 'utf8');
    writeFileSync(file, text.replace('Before', 'After'));
    await sees({ title: 'After', time: 2, note: '' });
    writeFileSync(file, '<p>');
    await sees({ title: 'After', time: 2, note: expect.stringContaining('is no film') });
  } finally {
    await Promise.all([browser.close(), film.close()]);
    rmSync(folder, { recursive: true });
  }
});
