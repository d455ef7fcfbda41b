/*
 * Times Home's project list with 200 and then 500 projects on record, and afterwards the creation
 * and opening of a new project beside those 500. The records go straight into the app's data
 * folder while it runs, and the page asks for the list until no entry lacks `editedAt`. That same
 * loop is then timed, with plain file reads as its reference. The creating part has to come last,
 * because it uses the 500 films that the loop leaves behind.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { median, timed, type Figure, type Measure } from '../figure.ts';

export const measure: Measure = async (bench) => {
  const names = Array.from({ length: 500 }, (_, at) => `Film ${at + 1}`);
  const root = await bench.films(names.slice(0, 200), 'launch', false);
  const list = join(await bench.place(), 'data/recents.json');
  const { page } = await bench.openApp();
  const figures: Figure[] = [];

  for (const count of [200, 500]) {
    // In the first pass `slice(200, 200)` is empty and copies nothing; the second adds the 300
    // films still missing.
    await bench.films(names.slice(200, count), 'launch', false);
    const openedAt = new Date().toISOString();
    // Posters count as tried, so that no browser captures beside the measuring.
    const poster = { posterRule: 1, posterFailedAt: Date.now() + 3_600_000 };
    const records = names.slice(0, count).map((name) => ({ name, path: join(root, name), openedAt, ...poster }));
    await writeFile(list, JSON.stringify(records));
    // Only a list with every folder's facts counts.
    const wholeList = () =>
      page.evaluate(`(async () => {
        while ((await desktop.projects.list()).some(({ editedAt }) => !editedAt));
      })()`);
    // Untimed, so that gathering the facts for the new records stays out of the figure.
    await wholeList();
    await page.waitForTimeout(2000);
    figures.push({
      what: `Home's list, ${count} projects`,
      unit: 'ms',
      ...(count === 200 && { goal: 300 }),
      value: await timed(7, wholeList),
      reference: await timed(7, () => Promise.all(records.map(({ path }) => readFile(join(path, 'index.html'))))),
      beside: 'reading their pages',
    });
  }

  const create = () => page.evaluate(`desktop.projects.create('New').then(({ path }) => desktop.projects.open(path))`);
  await create();
  async function plainFolder(turn: number) {
    // Without `recursive` this rejects when the folder exists, so a turn number must not come
    // twice.
    await mkdir(join(root, `.plain-${turn}`));
    for (const name of ['a', 'b', 'c']) await writeFile(join(root, `.plain-${turn}`, name), name, { flush: true });
  }
  const times = [];
  for (let turn = 0; turn < 7; turn += 1) {
    await page.waitForTimeout(1000); // Home has drawn the one before, and the next lies ready
    times.push(await timed(1, create));
  }
  const [value, reference] = [median(times), await timed(9, plainFolder)];
  const what = 'A new project (warm), opened, beside 500';
  return [...figures, { what, unit: 'ms', goal: 500, value, reference, beside: 'a folder of three files' }];
};
