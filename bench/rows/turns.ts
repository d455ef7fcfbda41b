/*
 * Finds the longest turn of the app's main process while a film is opened, an agent works, and a
 * folder of 2000 small files is brought in from outside. `watchLongTurns` supplies the environment
 * the app must start with and later answers for the time since a given date. An idle stretch,
 * measured the same way, is the reference for all three.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Figure, Measure } from '../figure.ts';
import { watchLongTurns } from '../longTurns.ts';
import { openFilm } from '../workbench.ts';

const FILES = 2000;
const QUIET_MS = 5000;

export const measure: Measure = async (bench) => {
  const projects = await bench.films(['Ferry', 'Outside']);
  const home = await bench.place();
  const outside = join(home, 'Outside');
  // Moved out of the projects' folder, so that the app meets it as a folder from elsewhere.
  await rename(join(projects, 'Outside'), outside);
  await mkdir(join(outside, 'data'));
  for (let at = 0; at < FILES; at += 1) await writeFile(join(outside, 'data', `${at}.json`), `{"frame":${at}}`);

  const turns = await watchLongTurns(bench);
  const { page } = await bench.openApp({ env: turns.env });

  async function longestDuring(work: () => Promise<unknown>): Promise<number> {
    const began = Date.now();
    await work();
    // Work that goes on after the promise settles still belongs to this stretch.
    await page.waitForTimeout(QUIET_MS);
    return turns.longestSince(began);
  }
  await page.waitForTimeout(QUIET_MS);
  const reference = await longestDuring(async () => {});
  // These run in the order written, and that order is needed: the agent is asked in the film
  // opened first, and the import then leaves it for Home.
  const works: Record<string, () => Promise<unknown>> = {
    'a film is opened': () => openFilm(page, 'Ferry'),
    async 'an agent works'() {
      await page.getByRole('textbox', { name: 'Message' }).click();
      await page.keyboard.type('stream 4');
      await page.keyboard.press('Enter');
      await page.locator('[data-run-id][data-state=working]').first().waitFor();
    },
    async [`${FILES} files are imported and kept`]() {
      await page.getByRole('button', { name: 'Home' }).first().click();
      // A second start hands the folder to the first.
      await runFile(process.execPath, [join(process.env.VANTORA_PROGRAMS!, 'main.mjs'), outside], {
        env: { ...process.env, VANTORA_DESKTOP_DATA: join(home, 'data') },
      });
      await openFilm(page, 'Outside');
    },
  };
  const figures: Figure[] = [];
  for (const [what, work] of Object.entries(works)) {
    const value = await longestDuring(work);
    figures.push({ what: `Longest turn: ${what}`, unit: 'ms', goal: 50, value, reference, beside: 'nothing happens' });
  }
  return figures;
};
