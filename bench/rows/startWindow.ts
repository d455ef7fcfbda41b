/*
 * Times a start of the app until Home with 500 projects can be used, beside an empty Chromium
 * window on the same private screen. A script in the page writes the date of the first drawn
 * project button into the title, and `xdotool` reads it from outside. The difference from the date
 * just before the start is the figure, so page and process must share the machine's clock.
 */
import { cp, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { runFile } from '@vantora/system/process/runFile.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import type { Measure } from '../figure.ts';
import type { Workbench } from '../workbench.ts';

const PROJECTS = 500;

/** Its document says in the window's title when it was drawn: a title is all that others see of a window. */
const script = `
const drawn = () => document.querySelector('main ul > li button');
// What a frame finds is drawn in it, and a message comes after that.
const look = () => requestAnimationFrame(() => (drawn() ? setTimeout(() => { document.title = 'usable ' + Date.now() }) : look()));
look();`;

/** The date that a window's title tells. */
async function titleDate(display: string, word: string): Promise<number> {
  const env = { ...process.env, DISPLAY: display };
  const args = ['search', '--sync', '--onlyvisible', '--name', `^${word} [0-9]+`, 'getwindowname'];
  const ask = () => runFile('xdotool', args, { env, timeoutMs: 60_000 });
  // It gives up when a window goes away while it looks through them.
  const { stdout } = await ask().catch(ask);
  // A date in milliseconds has 13 digits, so “usable 1700000000000” gives 1700000000000.
  return Number(/\d{13}/.exec(stdout)![0]);
}

/**
 * Runs the same script on a page that holds one button, so the drawn condition is met without the
 * app.
 */
async function emptyWindow(bench: Workbench, display: string): Promise<number> {
  const page = `<!doctype html><main><ul><li><button>one</button></ul></main><script>${script}</script>`;
  const { address } = await bench.serve(page);
  const profile = join(await bench.place(), 'empty');
  const args = ['--no-sandbox', '--no-first-run', `--user-data-dir=${profile}`, `--app=${address}`];
  const times = [];
  for (let start = 0; start < 2; start += 1) {
    const began = Date.now();
    const browser = startChild('chromium', args, {
      env: { ...process.env, DISPLAY: display },
      stderr: 'ignore',
    });
    // Drains the output, since a full pipe could hold the browser up.
    browser.stdout.resume();
    times.push((await titleDate(display, 'usable')) - began);
    // The window must be gone before the next start, or its old title would answer the next
    // search.
    await browser.end();
  }
  return times[1]!; // the first one makes the profile
}

export const measure: Measure = async (bench) => {
  await bench.films(
    Array.from({ length: PROJECTS }, (_, at) => `Film ${at + 1}`),
    'launch',
    false,
  );
  // The script is added to a copy, which leaves the built pages as they are for the other rows.
  const pages = join(await bench.place(), 'pages');
  await cp(process.env.VANTORA_PAGES!, pages, { recursive: true });
  await writeFile(join(pages, 'watch.js'), script);
  const index = join(pages, 'index.html');
  await writeFile(
    index,
    (await readFile(index, 'utf8')).replace('</body>', '<script src="/watch.js"></script></body>'),
  );

  const display = await bench.openScreen();
  const times = [];
  // The first start is left out of the figure below, and the quicker of the other two counts:
  // 2100, 1300 and 1350 ms give 1300.
  for (let start = 0; start < 3; start += 1) {
    const began = Date.now();
    const app = await bench.startApp({ display, pages });
    times.push((await titleDate(display, 'usable')) - began);
    await app.stop();
  }
  return [
    {
      what: `Start to a usable Home, ${PROJECTS} projects`,
      unit: 'ms',
      goal: 1500,
      value: Math.min(...times.slice(1)),
      reference: await emptyWindow(bench, display),
      beside: 'an empty window of the same browser',
    },
  ];
};
