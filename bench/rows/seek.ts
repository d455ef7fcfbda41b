/*
 * Steps the playhead through a plain film and through one with footage, timing each key press
 * until the new picture is painted. A step counts as done inside the film's frame, where the
 * timeline has moved and no video is seeking. An idle key press after it gives the reference.
 */
import { median, type Measure } from '../figure.ts';
import { pressToPaint } from '../paints.ts';
import { openFilm } from '../workbench.ts';

const STEPS = 15;

export const measure: Measure = async (bench) => {
  await bench.films(['Plain']);
  await bench.films(['Footage'], 'frames');
  const { page } = await bench.openApp();
  const figures = [];
  for (const [name, what] of [
    ['Plain', 'Step through the film, to its picture'],
    ['Footage', 'Step through footage, to its picture'],
  ] as const) {
    await openFilm(page, name);
    await page.waitForTimeout(5000);
    const frame = page.frames().at(-1)!;
    const slider = page.getByRole('slider', { name: 'Seek playhead' });
    // Back to the start, so that the steps to the right have the film before them.
    await slider.press('Home');
    const time = 'Object.values(__timelines)[0].time()';
    const [steps, paints] = [[] as number[], [] as number[]];
    for (let step = 0; step < STEPS; step += 1) {
      await page.waitForTimeout(150);
      const before = await frame.evaluate<number>(time);
      const there = `${time} !== ${before} && ![...document.querySelectorAll('video')].some((one) => one.seeking)`;
      steps.push(await pressToPaint(page, frame, there, () => slider.press('ArrowRight')));
      paints.push(await pressToPaint(page, frame, 'true', () => page.keyboard.press('Shift')));
    }
    const beside = 'the frame’s next picture';
    figures.push({ what, unit: 'ms' as const, goal: 50, value: median(steps), reference: median(paints), beside });
    // `openFilm` looks for a tile on Home, so the next film needs the way back.
    await page.getByRole('button', { name: 'Home' }).first().click();
    await page.waitForTimeout(500);
  }
  return figures;
};
