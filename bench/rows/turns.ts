import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Figure, Measure } from '../figure.ts';
import { openFilm } from '../workbench.ts';

const FILES = 2000;

/** The longest that the main process works at a stretch, while others wait for it, in processor time. */
export const measure: Measure = async (bench) => {
  const projects = await bench.films(['Ferry', 'Other']);
  const home = await bench.place();
  const source = join(home, 'source');
  await cp(join(projects, 'Other'), source, { recursive: true });
  await mkdir(join(source, 'data'));
  for (let at = 0; at < FILES; at += 1) await writeFile(join(source, 'data', `${at}.json`), `{"frame":${at}}`);
  const turns = join(home, 'turns');
  await writeFile(turns, '');
  const { page } = await bench.openApp({
    env: {
      VANTORA_TURNS: turns,
      NODE_OPTIONS: `--import ${pathToFileURL(resolve(import.meta.dirname, '../watchTurns.mjs')).href}`,
    },
  });
  const figures: Figure[] = [];
  async function during(what: string, work: () => Promise<unknown>) {
    const began = Date.now();
    await work();
    await page.waitForTimeout(5000);
    const lines = (await readFile(turns, 'utf8')).split('\n').map((line) => line.split(' ').map(Number));
    const value = Math.max(1, ...lines.flatMap(([at = 0, ms = 0]) => (at >= began ? [ms] : [])));
    figures.push({ what: `Longest turn: ${what}`, unit: 'ms', goal: 50, value, reference: 16, beside: 'one picture' });
  }
  await during('a film is opened', () => openFilm(page, 'Ferry'));
  await during('an agent works', async () => {
    await page.getByRole('textbox', { name: 'Message' }).click();
    await page.keyboard.type('stream 4');
    await page.keyboard.press('Enter');
    await page.locator('[data-run-id][data-state=working]').first().waitFor();
  });
  await during(`a folder of ${FILES} files is imported, and its history made`, async () => {
    const made = await page.evaluate<{ path: string }>(`desktop.projects.importFolder(${JSON.stringify(source)})`);
    await page.evaluate(`desktop.projects.open(${JSON.stringify(made.path)})`);
  });
  return figures;
};
