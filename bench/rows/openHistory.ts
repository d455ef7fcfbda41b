import { truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { Page } from 'playwright-core';
import type { Measure } from '../figure.ts';
import { openFilm } from '../workbench.ts';

const [TAKES, MEGABYTES] = [8, 256];

/** From the press on a film that has no history yet until its first edit is a step that can be undone. */
async function openAndEdit(page: Page, project: string, name: string) {
  const { paintedMs } = await openFilm(page, name);
  const body = JSON.stringify({ label: 'Note', files: [{ path: 'notes.txt', before: null, after: 'A note' }] });
  const editMs = await page.evaluate<number>(`(async (began) => {
    const asked = { method: 'POST', headers: { 'content-type': 'application/json' }, body: ${JSON.stringify(body)} };
    const { entryId } = await (await fetch('/api/projects/${projectIdOf(project)}/write', asked)).json();
    if (!entryId) throw new Error('The edit is no step.');
    return performance.now() - began;
  })(performance.now())`);
  await page.waitForTimeout(2000);
  await page.getByRole('button', { name: 'Home' }).first().click();
  return { paintedMs, editMs };
}

export const measure: Measure = async (bench) => {
  const projects = await bench.films(['First', 'Light', 'Heavy']);
  for (let take = 0; take < TAKES; take += 1) {
    // With holes: they are as slow to hash, and writing gigabytes would hold up the disk for minutes.
    const file = join(projects, `Heavy/assets/take-${take}.mp4`);
    await writeFile(file, `take ${take}`);
    await truncate(file, MEGABYTES * 2 ** 20);
  }
  const { page } = await bench.openApp();
  const open = (name: string) => openAndEdit(page, join(projects, name), name);
  await open('First');
  const [light, heavy] = [await open('Light'), await open('Heavy')];
  const same = { unit: 'ms', beside: 'the same film without the footage' } as const;
  return [
    { what: 'First opening beside 2 GB of footage', value: heavy.paintedMs, reference: light.paintedMs, ...same },
    { what: 'Its first edit is a step of the history', value: heavy.editMs, reference: light.editMs, ...same },
  ];
};
