/*
 * Exports the same film twice through the app's own buttons, once right after the choices appear
 * and once after they have stood open for 5 s. Each time is set beside what the encoder alone
 * would need for the same number of frames. The order matters, because the second file's name
 * counts on the first one still being in the folder.
 */
import { measureEncoder } from '@vantora/cli/render/measureRender.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Figure, Measure } from '../figure.ts';
import { openFilm } from '../workbench.ts';

const film = { width: 1920, height: 1080, frames: 600 };

/** The launch film, 20 s, in the app: from the press on Export to the file in the person's folder. */
export const measure: Measure = async (bench) => {
  await bench.films(['Ferry']);
  const exports = join(await bench.place(), 'exports');
  const { page } = await bench.openApp({ env: { XDG_DOWNLOAD_DIR: exports } });
  await openFilm(page, 'Ferry');
  const figures: Figure[] = [];
  for (const { what, lookMs, file } of [
    { what: 'Export the launch film, pressed at once', lookMs: 0, file: 'Ferry.mp4' },
    { what: '  after a look at the choices', lookMs: 5000, file: 'Ferry 2.mp4' },
  ]) {
    await page.getByRole('button', { name: 'Export', exact: true }).click();
    const button = page.getByRole('button', { name: /^Export MP4/ });
    await button.waitFor();
    await wait(lookMs);
    const began = performance.now();
    await button.click();
    // A folder that cannot be read yet counts as empty. The look every 20 ms is also about how
    // late the end can be noticed.
    while (!(await readdir(exports).catch((): string[] => [])).includes(file)) await wait(20);
    const value = performance.now() - began;
    await page.getByRole('button', { name: 'Close export' }).click();
    const framesPerSecond = await measureEncoder(join(exports, file), film, film.frames, AbortSignal.timeout(600_000));
    // From speed to time: 600 frames at 300 a second would take 2000 ms.
    const reference = (film.frames / framesPerSecond) * 1000;
    figures.push({ what, unit: 'ms', value, reference, beside: 'the encoder alone' });
  }
  return figures;
};
