import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ Moving: 'tests/films/moving' });
});
afterAll(() => app.close());

const FILES = ['Moving/index.html', 'Moving/compositions/card.html'];
const readFilms = async () =>
  (await Promise.all(FILES.map((file) => readFile(join(app.projects, file), 'utf8')))).join();

/** In the film each of them moves from second 1 to 3. `inside` lies in a mounted scene. */
const MOVED = ['to', 'from', 'from-to', 'frames', 'list', 'label', 'inside'];
const FIXED = ['loop-0', 'pair-1', 'computed'];
const PLAYHEAD = 2;
const TIMES = [0, 1, PLAYHEAD, 3, 5];

const film = (page: Page) => page.frameLocator('iframe').last();

async function seek(page: Page, seconds: number) {
  await page.getByRole('slider', { name: 'Seek playhead' }).press('Home');
  for (let second = 0; second < seconds; second += 1) await page.keyboard.press('Shift+ArrowRight');
  await expect.poll(() => page.locator('body').textContent()).toContain(`0:0${seconds}.0`);
}

/** The middle of an element, in pixels of the film. */
const placeOf = (page: Page, id: string): Promise<[number, number]> =>
  film(page)
    .locator(`#${id}`)
    .evaluate((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return [Math.round(x + width / 2), Math.round(y + height / 2)];
    });

async function placesOf(page: Page, ids: readonly string[]) {
  const places: Record<string, Record<number, [number, number]>> = {};
  for (const time of TIMES) {
    await seek(page, time);
    for (const id of ids) (places[id] ??= {})[time] = await placeOf(page, id);
  }
  return places;
}

async function drag(page: Page, id: string, [right, down]: [number, number], key?: string) {
  const box = (await page.locator('[data-film-box]').boundingBox())!;
  const scale = box.width / 1280;
  // The corners of what was chosen before would lie over its neighbours.
  await page.mouse.click(box.x + 600 * scale, box.y + 650 * scale);
  const [x, y] = await placeOf(page, id);
  if (key) await page.keyboard.down(key);
  await page.mouse.move(box.x + x * scale, box.y + y * scale);
  await page.mouse.down();
  for (let step = 1; step <= 8; step += 1) {
    await page.mouse.move(box.x + (x + (right * step) / 8) * scale, box.y + (y + (down * step) / 8) * scale);
  }
  await expect.poll(() => page.locator('[data-stage-selection]').count()).toBe(1);
  await page.waitForTimeout(200); // the picture follows the hand
  const left = await placeOf(page, id);
  await page.mouse.up();
  if (key) await page.keyboard.up(key);
  return left;
}

test('what moves is dragged to another place at the playhead, or with Alt at every time; one undo for each', async () => {
  const page = app.page();
  await page
    .getByRole('button', { name: /Moving things/ })
    .first()
    .click();
  await film(page).locator('#to').waitFor();
  await expect.poll(readFilms).toContain('data-vna-id');
  const frame = await film(page).locator('html').elementHandle();
  const texts = [await readFilms()];
  const before = await placesOf(page, [...MOVED, ...FIXED]);
  const wanted = structuredClone(before);

  await seek(page, PLAYHEAD);
  for (const id of MOVED) {
    wanted[id]![PLAYHEAD] = await drag(page, id, [40, 20]);
    expect(wanted[id]![PLAYHEAD], id).not.toEqual(before[id]![PLAYHEAD]);
    await expect.poll(readFilms, { message: id, timeout: 10_000 }).not.toBe(texts.at(-1));
    texts.push(await readFilms());
  }
  for (const id of FIXED) {
    expect(await drag(page, id, [40, 20]), id).toEqual(before[id]![PLAYHEAD]);
    expect(await readFilms(), id).toBe(texts.at(-1));
  }
  const [x, y] = await drag(page, 'loop-0', [40, 20], 'Alt');
  const by = [x - before['loop-0']![PLAYHEAD]![0], y - before['loop-0']![PLAYHEAD]![1]] as const;
  for (const time of TIMES) {
    const [right, down] = before['loop-0']![time]!;
    wanted['loop-0']![time] = [right + by[0], down + by[1]];
  }
  await expect.poll(readFilms, { timeout: 10_000 }).not.toBe(texts.at(-1));

  expect(await placesOf(page, Object.keys(wanted)), 'shown in place').toEqual(wanted);
  expect(await frame!.evaluate((element) => element.isConnected), 'without a reload').toBe(true);
  await page.reload();
  await film(page).locator('#to').waitFor();
  expect(await placesOf(page, Object.keys(wanted)), 'after a reload').toEqual(wanted);

  for (const text of texts.toReversed()) {
    await page.getByRole('button', { name: 'Undo' }).click();
    await expect.poll(readFilms, { timeout: 10_000 }).toBe(text);
  }
  expect(await placesOf(page, Object.keys(wanted))).toEqual(before);
});
