/*
 * Times four requests from inside the app's page, each seven times with the median kept: the
 * film's plain text, its preview after a change, the same preview unchanged, and a scrubber
 * picture. The order matters, because the round of changed previews leaves behind the tag that the
 * unchanged round sends back.
 */
import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { median, type Measure } from '../figure.ts';
import { openFilm } from '../workbench.ts';

const TRIES = 7;

/** What the server takes, as a page that asks it sees it. */
export const measure: Measure = async (bench) => {
  const project = join(await bench.films(['Talk'], 'talk'), 'Talk');
  const { page } = await bench.openApp();
  await openFilm(page, 'Talk');
  await page.waitForTimeout(4000);
  // The page of the film would ask for each change too.
  await page.getByRole('button', { name: 'Home' }).first().click();
  const api = `/api/projects/${projectIdOf(project)}`;

  // Takes source text that the page runs, so the clock covers the request but not the trip from
  // the bench. The change and the pause of 400 ms come before the clock starts, and a falsy answer
  // throws instead of being timed.
  async function middleOf(asking: (turn: number) => string, before?: () => Promise<void>) {
    const times = [];
    for (let turn = 0; turn < TRIES; turn += 1) {
      await before?.();
      await page.waitForTimeout(400);
      times.push(
        await page.evaluate<number>(`(async (began) => {
          if (!(await ${asking(turn)})) throw new Error('Not the answer that was to be timed.');
          return performance.now() - began;
        })(performance.now())`),
      );
    }
    return median(times);
  }
  // Reads the body to its end, keeps the tag, and yields whether the status fits. With no-store
  // the browser's cache stays out of it, so a 304 reaches the page as it is.
  const get = (path: string, status: number, headers = {}) =>
    `fetch('${api}${path}', { cache: 'no-store', headers: ${JSON.stringify(headers)} })
      .then(async (answer) => (await answer.text(), (window.tag = answer.headers.get('etag')), answer.status === ${status}))`;

  const reference = await middleOf(() => get('/files/index.html', 200));
  // One more line break at the end gives the file new text on each turn.
  const change = () => appendFile(join(project, 'index.html'), '\n');
  const changed = await middleOf(() => get('/preview', 200), change);
  // Belongs to the last changed preview, and nothing here touches the file after it.
  const tag = await page.evaluate<string>('window.tag');
  const unchanged = await middleOf(() => get('/preview', 304, { 'if-none-match': tag }));
  // Asks at 3, 10, 17 and so on to 45 s, so no turn asks for the moment of an earlier one.
  const still = await middleOf(
    (turn) => `desktop.scrubber.hoverFrame(${JSON.stringify(project)}, ${3 + turn * 7}, 'small')`,
  );
  const same = { unit: 'ms', reference, beside: 'the film’s text, read from the server' } as const;
  return [
    { what: 'Preview of a changed one-minute film', value: changed, ...same },
    { what: 'The same unchanged (304)', goal: 20, value: unchanged, ...same },
    { what: 'A picture for the scrubber', goal: 250, value: still, ...same },
  ];
};
