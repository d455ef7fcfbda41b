/*
 * Drives the app in a browser tab with mouse and keyboard, and checks each edit in the film's
 * index.html on disk as well as in the picture. One app and one project serve the three tests,
 * which depend on their order. The first ends with its edits undone, the second redoes one of them
 * and takes it back after a restart, and the third needs the title to start at 0.8 again. The file
 * is polled, since it changes some time after the gesture.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { openFilmByHand, type Hands } from './handEdits.testkit.ts';

let app: AppInTab;
let hands: Hands;
beforeAll(async () => {
  app = await openAppInTab({ Ferry: 'launch' });
});
afterAll(() => app.close());

const readFilm = () => readFile(join(app.projects, 'Ferry/index.html'), 'utf8');
/**
 * The lazy match ends at the first closing tag, and as `.` takes no line break, the title's
 * content has to stand on one line.
 */
const tagOf = (html: string) => /<h1 id="first-boat"[^>]*>.*?<\/h1>/.exec(html)![0];

async function openFilm(page: Page) {
  hands = await openFilmByHand(page, join(app.projects, 'Ferry'), /First boat to Holm/);
  await clip(page).waitFor();
}
const clip = (page: Page) => page.getByRole('gridcell', { name: /^First boat/ });
const undo = (page: Page) => page.getByRole('button', { name: 'Undo' });

async function drag(page: Page, from: [number, number], by: [number, number]) {
  await page.mouse.move(...from);
  await page.mouse.down();
  // The last of the eight steps lands exactly on `from + by`: a drag by 60 goes in moves of 7.5
  // pixels.
  for (let step = 1; step <= 8; step += 1) {
    await page.mouse.move(from[0] + (by[0] * step) / 8, from[1] + (by[1] * step) / 8);
  }
  await page.mouse.up();
}

/** A point of the picture, in the film's own pixels. */
async function pointOf(page: Page, x: number, y: number): Promise<[number, number]> {
  // The box is measured as it stands in the window. If it is 960 wide, x = 500 lies 250 pixels
  // from its left edge.
  const box = (await page.locator('[data-film-box]').boundingBox())!;
  return [box.x + (x / 1920) * box.width, box.y + (y / 1080) * box.height];
}

test('what is dragged and retyped stands in the file and in the picture, and is undone to the letter', async () => {
  const page = app.page();
  await openFilm(page);
  const texts = [await readFilm()];
  // Polls until the edit is in the title's tag, then lets the app come to rest and reads again, so
  // that `texts` holds the finished state.
  const settled = async (what: RegExp) => {
    await expect.poll(async () => tagOf(await readFilm())).toMatch(what);
    await hands.rest();
    texts.push(await readFilm());
  };

  const { x, y, width, height } = (await clip(page).boundingBox())!;
  await drag(page, [x + width / 2, y + height / 2], [60, 0]);
  // The quote belongs to the lookahead: 0.8 is refused, 0.85 is taken.
  await settled(/data-start="(?!0\.8")/);
  expect(texts[1], 'its tweens go along').not.toContain('ease: "power3.out" }, 0.8)');

  // Where the title rests: while it moves, a hand would change its animation.
  await page.getByRole('slider', { name: 'Seek playhead' }).press('Home');
  for (let second = 0; second < 5; second += 1) await page.keyboard.press('Shift+ArrowRight');
  await expect.poll(() => hands.picture.locator('html').evaluate('__player.getTime()')).toBe(5);
  await drag(page, await pointOf(page, 500, 280), [60, 40]);
  await settled(/style="[^"]*(?:translate|left): [\d.]+px/);

  await page.mouse.dblclick(...(await pointOf(page, 700, 400)));
  const words = hands.picture.locator('#first-boat');
  await expect.poll(() => words.getAttribute('contenteditable')).toBe('true');
  await page.locator('[data-typing]').waitFor();
  await page.keyboard.type('Last boat');
  // The selection takes in `boat` alone, so Bold wraps that word. End then drops the selection,
  // and the `s` joins the bold span.
  await page.keyboard.press('Shift+ControlOrMeta+ArrowLeft');
  await page.getByRole('button', { name: 'Bold', exact: true }).click();
  await page.keyboard.press('End');
  await page.keyboard.type('s');
  await page.keyboard.press('Escape');
  await settled(/>Last <span style="font-weight: 700[^>]*>boats<\/span><\/h1>/);

  // Four texts are held and the newest is the present one, so three undos have to give back the
  // others, newest first.
  for (const before of texts.slice(0, -1).toReversed()) {
    await undo(page).click();
    await expect.poll(readFilm).toBe(before);
  }
  await expect.poll(() => words.textContent()).toBe('First boat');
});

test('after a restart the film is as it was left, and its history goes on', async () => {
  // Redo brings back the earliest of the undone steps, the drag on the timeline.
  await app.page().getByRole('button', { name: 'Redo' }).click();
  await expect.poll(async () => tagOf(await readFilm())).not.toContain('data-start="0.8"');
  const left = await readFilm();

  await app.restart();
  const page = app.page();
  await openFilm(page);
  expect(await readFilm()).toBe(left);
  // The label is compared at one decimal: a start of 1.37 is looked for as 1.4.
  const [, start] = /data-start="([\d.]+)"/.exec(tagOf(left))!;
  await expect.poll(() => clip(page).getAttribute('aria-label')).toContain(Number(start).toFixed(1));
  await undo(page).click();
  await expect.poll(async () => tagOf(await readFilm())).toContain('data-start="0.8"');
});

test('a file that changed outside keeps its text, and the edit builds on it', async () => {
  const page = app.page();
  const path = join(app.projects, 'Ferry/index.html');
  await writeFile(path, (await readFilm()).replace('See you on deck</h2>', 'See you ashore</h2>'));
  // Waits until the picture has the outside text, so that the drag starts from it. Attached is
  // enough, as the words may be hidden at this moment.
  await hands.picture.getByText('See you ashore').waitFor({ state: 'attached' });
  await hands.rest();
  const { x, y, width, height } = (await clip(page).boundingBox())!;
  await drag(page, [x + width / 2, y + height / 2], [40, 0]);
  await expect.poll(async () => tagOf(await readFilm())).not.toContain('data-start="0.8"');
  expect(await readFilm()).toContain('See you ashore</h2>');
});
