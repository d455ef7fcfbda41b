/*
 * Walks one lesson in a running app from Home to the award, with the progress of the other lessons
 * written to disk beforehand. That leaves the brief as the lesson Home offers next, and finishing
 * it completes its stage. The steps share one page and build on each other, so their order
 * matters.
 */
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

const brief = 'path-0.1-the-brief';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab(
    {},
    {
      /** Of its stage, the person has done all the others. */
      async prepare(projects) {
        // The name in `brief` must match a lesson file without its ending; otherwise nothing is
        // filtered out and no lesson is left to do.
        const ids = (await readdir('app/resources/lessons/lessons')).map((file) => file.replace(/\.json$/, ''));
        const done = { startedAt: '2026-01-01', attempts: 1, doneAt: '2026-01-02' };
        const lessons = Object.fromEntries(ids.filter((id) => id !== brief).map((id) => [id, done]));
        const data = join(projects, '../data');
        // Rejects if the folder is already there, so this has to run before anything else makes
        // it.
        await mkdir(data);
        await writeFile(join(data, 'lessons.json'), JSON.stringify({ schemaVersion: 1, lessons, celebrated: [1] }));
      },
    },
  );
});
afterAll(() => app.close());

test('a lesson leads from Home through its questions, a reload and the person’s own piece to the award of its stage', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Learn Vantora' }).click();
  await page.getByRole('region', { name: 'Next lesson' }).getByRole('button').click();
  const press = (name: string) => page.getByRole('button', { name }).click();
  await press('Next: See it ›');
  await press('The left one');
  await page.getByText('Not quite yet.').waitFor();
  // Reading the button's state does not wait, so the verdict on the wrong answer is awaited first.
  expect(await page.getByRole('button', { name: 'Next: Words ›' }).isDisabled()).toBe(true);
  await press('The right one');
  await press('Next: Words ›');

  await page.reload();
  await press('A length in seconds and the exact words');
  await press('Next: Make ›');
  // The prompt stands in the box, which has the keys.
  await page.getByText('Press Send. Your prompt is ready below.').waitFor();
  await page.keyboard.press('Enter');

  const award = page.getByRole('dialog', { name: '“Ask for it” is yours' });
  await award.getByRole('button', { name: 'Wear it' }).click();
  await award.waitFor({ state: 'detached' });
  expect(await page.getByText('4 of 4 checks pass').count()).toBeGreaterThan(0);
  expect(await page.locator('html').getAttribute('data-agent-skin')).toBe('pearl');
});
