/*
 * Times three rounds of three openings each and keeps the median of each round. The rounds build
 * on one another: the first makes the films known, the second returns to them in turn, and the
 * third opens a single film again and again.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { median, type Measure } from '../figure.ts';
import { openFilm } from '../workbench.ts';

/** Films that were never open get ids for their elements and a history; all later openings find them. */
export const measure: Measure = async (bench) => {
  const names = ['One', 'Two', 'Three'];
  const projects = await bench.films(names);
  const { page } = await bench.openApp();
  async function open(some: string[]) {
    const times = [];
    for (const name of some) {
      times.push((await openFilm(page, name)).paintedMs);
      await page.waitForTimeout(3000);
      await page.getByRole('button', { name: 'Home' }).first().click();
    }
    return median(times);
  }
  // The awaits in the list run one after another. The second round ends with Three, so even the
  // first opening of the third round repeats the film before it.
  const [first, later, again] = [await open(names), await open(names), await open(['Three', 'Three', 'Three'])];
  const bare = await bench.page();
  const film = await readFile(join(projects, 'One/index.html'), 'utf8');
  // Cuts only the first script that has a src.
  const { address } = await bench.serve(film.replace(/<script src=[^>]*><\/script>/, ''));
  const began = Date.now();
  await bare.goto(address);
  // The page's answer is set against Date.now(), so it has to be wall-clock time.
  const reference = (await bare.evaluate<number>('painted(() => true)')) - began;
  const beside = 'its page alone, without its timeline';
  return [
    { what: 'Open a film for the first time, to its picture', unit: 'ms', value: first, reference, beside },
    { what: 'Open a film after another', unit: 'ms', goal: 350, value: later, reference, beside },
    { what: 'Open it again, unchanged', unit: 'ms', goal: 60, value: again, reference, beside },
  ];
};
