import { probe } from '@vantora/ffmpeg/probe.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ frames: 'frames' });
});
afterAll(() => app?.close());

test('a film is exported with one press; one that is called off leaves nothing, and the list outlives a reload', async () => {
  const page = app.page();
  await page
    .getByRole('button', { name: /Numbered frames/ })
    .first()
    .click();
  await openPanel();
  await page.getByRole('button', { name: /^Export MP4/ }).click();
  await page.getByText('Export ready').waitFor({ timeout: 90_000 });
  const [file, ...others] = await readdir(app.exports);
  expect(others).toEqual([]);
  const facts = await probe(join(app.exports, file!));
  expect(facts.video).toMatchObject({ codec: 'h264', frameRate: { num: 30, den: 1 } });

  await page.getByRole('button', { name: /^Export MP4/ }).click();
  await page.getByText(/^Rendering/).waitFor({ timeout: 30_000 });
  await page.reload();
  await page.getByRole('button', { name: /^Exporting \d+%/ }).click();
  await page.getByRole('button', { name: /^Cancel MP4/ }).click();
  await page.getByText('Export ready').waitFor();
  expect(await readdir(app.exports)).toEqual([file]);
});

const openPanel = () => app.page().getByRole('button', { name: 'Export', exact: true }).click();
