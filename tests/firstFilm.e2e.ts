import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({});
});
afterAll(() => app?.close());

const [WIDTH, RATE] = [1280, 30];

const finished = (page: Page, runs: number) =>
  expect.poll(() => page.locator('[data-run-id][data-state=done]').count()).toBe(runs);

async function readProject() {
  const [name] = await readdir(app.projects);
  return readFile(join(app.projects, name!, 'index.html'), 'utf8');
}

const startOf = (html: string, id: string) =>
  Number(new RegExp(`id="${id}"[^>]*?data-start="([\\d.]+)"`).exec(html)?.[1]);

/** The picture that the film shows at a moment, as red, green and blue. */
async function pictureAt(film: string, frame: number) {
  const { output } = await runFfmpeg([
    ...fileInput(film),
    ...['-vf', `select=eq(n\\,${frame})`, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', 'pipe:1'],
  ]);
  return (x: number, y: number) => [...output.subarray((y * WIDTH + x) * 3, (y * WIDTH + x) * 3 + 3)];
}

/** The clip's own number of the picture it shows: white squares along its upper edge, the lowest bit at the left. */
const numberShown = (colour: (x: number, y: number) => number[]) =>
  Array.from({ length: 10 }, (_, bit) => (colour(320 + 36 + bit * 48, 36)[0]! > 128 ? 2 ** bit : 0)).reduce(
    (sum, value) => sum + value,
  );

test('from a sentence to a file: an agent writes the film, hands correct it, and the export is what the edits say', async () => {
  const page = app.page();
  await page.getByRole('textbox').first().click();
  await page.keyboard.type('film frames');
  await page.getByRole('button', { name: 'Let’s go' }).click();
  // What is typed on is for the agent, and no shortcut of the film that is still to come.
  const box = page.getByRole('textbox', { name: 'Message' });
  await box.and(page.locator(':focus')).waitFor();
  await finished(page, 1);

  const clip = page.getByRole('gridcell', { name: /^Numbered/ });
  await clip.waitFor();
  // Hands can take only what has an edit id, and an agent writes none.
  await page
    .frameLocator('[data-film-box] iframe')
    .first()
    .locator('#title[data-vna-id]')
    .waitFor({ state: 'attached' });
  await page.getByRole('button', { name: 'Enable loop playback' }).click();
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  await expect
    .poll(() => page.getByRole('slider', { name: 'Seek playhead' }).getAttribute('aria-valuenow').then(Number))
    .toBeGreaterThan(0.5);
  // By key: the bar may have gone to rest meanwhile.
  await page.keyboard.press('Space');
  await page.getByRole('button', { name: 'Play', exact: true }).waitFor();

  await box.click();
  await page.keyboard.type('blue');
  await page.keyboard.press('Enter');
  await expect.poll(readProject).toMatch(/<h1[^>]*blue/);
  await finished(page, 2);

  const { x, y, width, height } = (await clip.boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  for (let step = 1; step <= 10; step += 1) await page.mouse.move(x + width / 2 + step * 7, y + height / 2);
  await page.mouse.up();
  await expect.poll(async () => startOf(await readProject(), 'clip')).toBeGreaterThan(1);
  const start = startOf(await readProject(), 'clip');

  await page.keyboard.press('Delete');
  await expect.poll(readProject).not.toContain('id="clip"');
  await page.keyboard.press('Control+z');
  await expect.poll(async () => startOf(await readProject(), 'clip')).toBe(start);

  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('button', { name: /^Export MP4/ }).click();
  await page.getByText('Export ready').waitFor();

  const [file] = await readdir(app.exports);
  const film = join(app.exports, file!);
  const frame = 5 * RATE;
  const colour = await pictureAt(film, frame);
  // The clip begins half a second into its file.
  expect(numberShown(colour)).toBe(Math.floor((frame / RATE - start + 0.5) * RATE + 0.001));
  const title = Array.from({ length: 400 }, (_, at) => colour(90 + at, 470)).filter(([, , blue]) => blue! > 200);
  expect(title.length).toBeGreaterThan(20);
  expect(title.every(([red]) => red! < 120)).toBe(true);

  const { output } = await runFfmpeg([...fileInput(film), '-vn', '-ac', '1', '-ar', '8000', '-f', 's16le', 'pipe:1']);
  const samples = new Int16Array(output.buffer.slice(output.byteOffset, output.byteOffset + output.length));
  // The file beeps at each full second of its own.
  expect(samples.findIndex((sample) => sample > 3000) / 8000).toBeCloseTo(start + 0.5, 1);
});
