/*
 * Looks for a piece in the catalogue, previews it on the stage, adds it to the film and takes it
 * out again with one undo. The text of index.html and the list of files in the project are read
 * from disk at each check, so the test sees what was really written.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ Ferry: 'launch' });
});
afterAll(() => app.close());

test('a piece of the catalogue plays where the film was, comes into the film, and goes again as one step', async () => {
  const page = app.page();
  const film = () => readFileSync(join(app.projects, 'Ferry/index.html'), 'utf8');
  const files = () => readdirSync(join(app.projects, 'Ferry'), { recursive: true }).map(String).sort();
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  await page.getByRole('tab', { name: 'Catalogue' }).click();
  await page.getByRole('textbox', { name: 'Search the catalogue' }).fill('SKIPPER');
  await page.getByText('No piece matches “SKIPPER”.').waitFor();
  await page.getByRole('textbox', { name: 'Search the catalogue' }).fill('interview');
  const before = film();

  const tile = page.getByRole('button', { name: 'Add Lower third' });
  // The natural width is 0 until the picture has loaded, so 480 shows that a real still has
  // arrived and not just an empty img element.
  await expect.poll(() => tile.locator('img').evaluate((still: HTMLImageElement) => still.naturalWidth)).toBe(480);
  await tile.hover();
  const stage = page.locator('[data-catalog-stage=ready]');
  await stage.getByText('The film waits at 0:00.0').waitFor();
  await stage.frameLocator('iframe').getByText('Ingrid Solheim').waitFor();
  expect(await page.locator('[data-piece-slot]').textContent()).toBe('Lower third, 5 s');

  await tile.click();
  await page.getByText('Lower third stands at 0:00.0.').waitFor();
  await page.getByRole('gridcell', { name: /^Lower third/ }).waitFor();
  expect(await stage.count()).toBe(0);
  expect(film()).toContain('data-composition-src="compositions/lower-third.html"');
  expect(files()).toContain('compositions/lower-third.html');

  await page.getByText('Undo', { exact: true }).click();
  await page.getByRole('gridcell', { name: /^Lower third/ }).waitFor({ state: 'detached' });
  // The film has to be back to the letter as soon as the clip has left the timeline. The file of
  // the piece may go a little later, so the list is polled.
  expect(film()).toBe(before);
  await expect.poll(files).not.toContain('compositions/lower-third.html');
});
