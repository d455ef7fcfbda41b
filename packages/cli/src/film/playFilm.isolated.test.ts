/*
 * Plays a small film from a temporary folder in a real Chromium and edits its file while it plays.
 * The folder holds one page and a generated three-second video. `look` reads the framed film and
 * the note under it in one go, and `sees` repeats that until it matches. The steps build on one
 * another: the moment set by the slider must outlast both later saves.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { chromium } from 'playwright-core';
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
  const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] });
  try {
    const page = await browser.newPage({ viewport: { width: 640, height: 400 } });
    await page.goto(film.address);
    /** The film is in an origin of its own: the page around it could not look inside. */
    const look = async () => {
      // A frame with an opacity in its style is passed over. While no other is there, only the
      // note comes back, and the next try looks again.
      const shown = await page.$('iframe:not([style*=opacity])');
      const inside = await (
        await shown?.contentFrame()
      )?.evaluate(() => {
        const player = (window as unknown as { __player?: { getTime: () => number } }).__player;
        const video = document.querySelector('video')?.currentTime;
        return { title: document.querySelector('h1')?.textContent, video, time: player?.getTime() };
      });
      return { ...inside, note: await page.textContent('p') };
    };
    const sees = (what: object) =>
      vi.waitFor(async () => expect(await look()).toMatchObject(what), { timeout: 120_000, interval: 50 });
    await sees({ title: 'Before', time: 0 });
    await page.click('button');
    await sees({ time: 3 });

    await page.fill('input', '2');
    // The video itself must have moved, to within 0.05 s of second 2.
    await vi.waitFor(async () => expect((await look()).video).toBeCloseTo(2, 1), { timeout: 120_000 });
    const text = readFileSync(file, 'utf8');
    writeFileSync(file, text.replace('Before', 'After'));
    await sees({ title: 'After', time: 2, note: '' });
    // A page without a composition makes the reload fail, so the last title and moment stay and
    // the note gives the reason.
    writeFileSync(file, '<p>');
    await sees({ title: 'After', time: 2, note: expect.stringContaining('is no film') });
  } finally {
    // The watch on the folder ends before the folder is removed.
    await Promise.all([browser.close(), film.close()]);
    rmSync(folder, { recursive: true });
  }
});
