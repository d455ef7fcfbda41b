import { median, type Measure } from '../figure.ts';
import { pressToPaint } from '../paints.ts';
import { openFilm } from '../workbench.ts';
import { join } from 'node:path';

const SECONDS = 12;

/** In the page: for each picture that shows newer words, how long ago the agent spoke them. */
const delays = `(async () => {
  const spoken = () => Number([...document.querySelectorAll('[data-run-id]')].at(-1)?.textContent.match(/(?<!\\d)1\\d{12}(?= now)/g)?.sort().at(-1) ?? 0);
  const found = [];
  for (let last = 0; found.length < 60; ) {
    let now;
    const at = await painted(() => (now = spoken()) > last);
    found.push(at - (last = now));
  }
  return found.sort((a, b) => a - b);
})()`;

/** Two agents speak thirty times a second into two projects, of which one is on the screen. */
export const measure: Measure = async (bench) => {
  const names = ['Ferry', 'Harbour'];
  const projects = await bench.films(names);
  const { page } = await bench.openApp();
  await openFilm(page, 'Ferry');
  await page.waitForTimeout(5000);
  const paints = [];
  for (let turn = 0; turn < 7; turn += 1)
    paints.push(await pressToPaint(page, page, 'true', () => page.keyboard.press('Shift')));
  const paint = { reference: median(paints), beside: 'the page’s next picture' };

  for (const name of names.toReversed()) {
    await page.evaluate(
      `desktop.agent.run(${JSON.stringify(join(projects, name))}, 'stream ${SECONDS}', 'claude', null, {})`,
    );
  }
  const found = await page.evaluate<number[]>(delays);
  return [
    { what: 'Two agents speak: the words are on the screen', unit: 'ms', goal: 60, value: median(found), ...paint },
    { what: 'Two agents speak: the slowest tenth of them', unit: 'ms', value: found.at(-6)!, ...paint },
  ];
};
