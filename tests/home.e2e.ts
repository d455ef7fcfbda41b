/*
 * Tries Home in one app that both tests share, opened once before them. The first test only
 * measures boxes at several widths; the second makes small media files, hands them to the file
 * chooser and reads the resulting film from disk. That one takes the first entry of the projects
 * folder, so no earlier test may leave a project there.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vantora-home-'));
  app = await openAppInTab({});
});
afterAll(async () => {
  // `app` is still unset if opening it failed.
  await app?.close();
  await rm(folder, { recursive: true, force: true });
});

test('the title of Home stays free of what stands beside it, however narrow the window is', async () => {
  const page = app.page();
  const bar = page.locator('[data-home-topbar]');
  await bar.getByRole('button').first().waitFor();
  for (const width of [1600, 1240, 1000, 800, 700]) {
    await page.setViewportSize({ width, height: 700 });
    const title = async () => (await bar.getByRole('heading').boundingBox())!;
    // Polls because the layout may settle only some time after the resize; each round measures
    // anew.
    await expect
      .poll(async () => {
        const { width: length, x } = await title();
        const logo = (await bar.getByRole('img', { name: 'Vantora' }).boundingBox())!;
        const buttons = await bar.getByRole('button').all();
        const boxes = await Promise.all(buttons.map((button) => button.boundingBox()));
        // A button without a box is not shown and cannot collide. With the title at 200 and 300
        // long, a button must begin beyond 500.
        return logo.x + logo.width < x && boxes.every((box) => !box || box.x > x + length);
      })
      .toBe(true);
  }
  // Gives the next test a wide window again.
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('recordings begin a film with its words beside it; what is no recording is left out, and said', async () => {
  const talk = join(folder, 'talk.mp4');
  const picture = join(folder, 'harbour.png');
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=2', talk]);
  // The colour source has no end, so one frame is asked for.
  await runFfmpeg(['-f', 'lavfi', '-i', 'color=teal:s=32x32', '-frames:v', '1', picture]);
  const page = app.page();
  await page.getByRole('tab', { name: 'a recording' }).click();
  // Listens before the click, or the event could pass unheard.
  const asked = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Add your recordings' }).click();
  await (await asked).setFiles([talk, picture]);
  await page.getByText('1 skipped: Script takes video or audio files.').waitFor();
  await page.getByRole('button', { name: 'Let’s go' }).click();

  await page.getByRole('heading', { name: 'Script' }).waitFor();
  await page.getByRole('gridcell', { name: /^talk/ }).waitFor();
  const [project] = await readdir(app.projects);
  expect(await readFile(join(app.projects, project!, 'index.html'), 'utf8')).toContain('talk.mp4');
});
