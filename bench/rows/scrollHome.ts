/*
 * Measures slow frames while Home with 500 projects is scrolled by the wheel, and the same on a
 * tall empty page. The page counts its own frames while this process keeps turning the wheel, so
 * both have to run at the same time.
 */
import { median, type Measure } from '../figure.ts';
import { slowFrames } from '../paints.ts';

const PROJECTS = 500;

export const measure: Measure = async (bench) => {
  await bench.films(
    Array.from({ length: PROJECTS }, (_, at) => `Film ${at + 1}`),
    'launch',
    false,
  );
  const { page } = await bench.openApp();
  await page.getByRole('main').getByRole('listitem').nth(20).waitFor();
  await page.waitForTimeout(3000);
  const bare = await bench.page();
  const { address } = await bench.serve(`<div style="height: 60000px; background: linear-gradient(red, blue)"></div>`);
  await bare.goto(address);

  const scroll = async (of: typeof page, x: number) => {
    await of.bringToFront();
    await of.mouse.move(x, 600);
    const tries = [];
    for (let turn = 0; turn < 3; turn += 1) {
      const slow = of.evaluate<number>(slowFrames);
      let turning = true;
      // `finally` ends the wheel loop even if the measuring fails. The `catch` quiets this side
      // chain alone; the failure still surfaces at `await slow`.
      void slow.finally(() => (turning = false)).catch(() => undefined);
      // Turns 0 and 2 scroll down, turn 1 back up.
      while (turning) await of.mouse.wheel(0, turn % 2 ? -240 : 240);
      tries.push(await slow);
    }
    return median(tries);
  };
  const value = await scroll(page, 1000);
  const reference = await scroll(bare, 700);
  const what = `Scroll ${PROJECTS} projects: the slow frames`;
  return [{ what, unit: 'ms', goal: 17, value, reference, beside: 'an empty page' }];
};
