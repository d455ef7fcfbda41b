/*
 * Measures how soon the page learns that a file in an open film was changed from outside. Each
 * turn writes the file once and notes two dates: when the page's watcher listener heard of it, and
 * when Node's own `watch` did. Both count from just before the write.
 */
import { watch } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { median, type Measure } from '../figure.ts';
import { openFilm } from '../workbench.ts';

export const measure: Measure = async (bench) => {
  const projects = await bench.films(['Ferry']);
  const { page } = await bench.openApp();
  await openFilm(page, 'Ferry');
  await page.waitForTimeout(4000);
  await page.evaluate(`desktop.watcher.onChange(({ files }) => {
    if (files.some((file) => file.endsWith('notes.txt'))) window.heardAt = Date.now();
  })`);
  const file = join(projects, 'Ferry/notes.txt');
  let seenAt = 0;
  // One write can bring several notices; `||=` keeps the first until `seenAt` is set back to 0.
  const watching = watch(join(projects, 'Ferry'), () => (seenAt ||= Date.now()));
  bench.ends(() => watching.close());
  const [heard, seen]: number[][] = [[], []];
  for (let turn = 0; turn < 7; turn += 1) {
    seenAt = 0;
    await page.evaluate('window.heardAt = 0');
    const wrote = Date.now();
    await writeFile(file, String(turn));
    await page.evaluate('painted(() => window.heardAt)');
    heard!.push((await page.evaluate<number>('window.heardAt')) - wrote);
    seen!.push(seenAt - wrote);
    // Late notices of this write should pass before the reset, or they would count for the next
    // one.
    await wait(500);
  }
  // At least 1 ms, as the ratio shown later divides by it.
  const reference = Math.max(1, median(seen!));
  const what = 'A file changes outside: the page knows';
  return [{ what, unit: 'ms', goal: 300, value: median(heard!), reference, beside: 'the system’s own notice' }];
};
