/*
 * Measures how smoothly an hour-long film with 300 clips can be handled in the app's timeline, and
 * how soon a moved clip is shown and saved. A generated page replaces the film's own before the
 * app starts, and the real mouse then drags, trims, zooms and scrolls. The moves come first and
 * are kept, so each one ends in a changed file. What is measured stands beside a box dragged on an
 * empty page, a plain next picture or a plain write of the same text.
 */
import { blankPage } from '@vantora/core/source/blankPage.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as soon } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import { median, timed, type Figure, type Measure } from '../figure.ts';
import { pressToPaint, slowFrames } from '../paints.ts';
import { openFilm } from '../workbench.ts';

const [CLIPS, ROWS, SECONDS] = [300, 5, 3600];
const TRIES = 5;

/** Titles that come in and go out, row by row. */
function longFilm(): string {
  // Five clips share each start, one per row, and a new group comes every 60 s. Clip 152 gets row
  // 152 % 5 = 2 and start 30 * 60 = 1800, the middle of the hour. The last group starts at 3540
  // and ends at 3580, inside the 3600 s.
  const clips = Array.from({ length: CLIPS }, (_, at) => ({
    id: `clip-${at}`,
    row: at % ROWS,
    start: Math.floor(at / ROWS) * 60,
  }));
  const elements = clips.map(
    ({ id, row, start }) =>
      `<h2 id="${id}" data-start="${start}" data-duration="40" data-track-index="${row}" style="position: absolute; top: ${row * 200}px; color: #fff">${id}</h2>`,
  );
  // Each clip lasts 40 s, so clip 152 fades in from 1800 to 1801 and out from 1839 to 1840, just
  // as it ends.
  const tweens = clips.flatMap(({ id, start }) => [
    `tl.from("#${id}", { y: 40, opacity: 0, duration: 1 }, ${start});`,
    `tl.to("#${id}", { opacity: 0, duration: 1 }, ${start + 39});`,
  ]);
  // The $& puts the matched text back, so the tweens land right before it. If the blank page no
  // longer held exactly this text, replace would change nothing and the film would have no tweens.
  return blankPage({ name: 'Long', duration: SECONDS, elements }).replace(
    'window.__timelines["film"]',
    `${tweens.join('\n')}\n$&`,
  );
}

/** The hand goes to and fro, between -1 and 1, for as long as the frames are counted. */
async function toAndFro(page: Page, hand: (way: number) => Promise<unknown>): Promise<number> {
  // Not awaited here: the page has to count its frames while the loop below moves the hand, and
  // the end of the count is what stops the loop.
  const slow = page.evaluate<number>(slowFrames);
  let moving = true;
  // The catch only quiets this side branch. A failed count still reaches the caller through the
  // promise returned below.
  void slow.finally(() => (moving = false)).catch(() => undefined);
  // One full swing takes about 126 steps, 2π * 20.
  for (let step = 0; moving; step += 1) await hand(Math.sin(step / 20));
  return slow;
}

/**
 * Returns with the mouse button still down, so the caller decides how the drag ends: a release
 * keeps it, and Escape before the release drops it.
 */
async function dragAround(page: Page, x: number, y: number): Promise<number> {
  await page.bringToFront();
  await page.mouse.move(x, y);
  await page.mouse.down();
  return toAndFro(page, (way) => page.mouse.move(x + way * 200, y));
}

/** Trims that are not kept, then the wheel: closer and farther, and along the film from close by. */
async function trimZoomScroll(page: Page, clip: Locator) {
  const { keyboard, mouse } = page;
  const { x, y, width, height } = (await clip.boundingBox())!;
  const slow = { trim: [] as number[], zoom: [] as number[], scroll: [] as number[] };
  for (let turn = 0; turn < TRIES; turn += 1) {
    // The last pixel inside the clip's right edge. The box was read once before the loop, which
    // holds only because no trim is kept.
    slow.trim.push(await dragAround(page, x + width - 1, y + height / 2));
    await keyboard.press('Escape');
    await mouse.up();
  }
  await mouse.move(x, y);
  await keyboard.down('Control');
  for (let turn = 0; turn < TRIES; turn += 1) slow.zoom.push(await toAndFro(page, (way) => mouse.wheel(0, way * -40)));
  // The whole film, and from there half of the way to the closest look.
  for (const turned of [5000, -700]) {
    await mouse.wheel(0, turned);
    await page.waitForTimeout(500);
  }
  await keyboard.up('Control');
  for (let turn = 0; turn < TRIES; turn += 1)
    slow.scroll.push(await toAndFro(page, (way) => mouse.wheel(way * 200, 0)));
  return slow;
}

export const measure: Measure = async (bench) => {
  const file = join(await bench.films(['Long'], 'talk', false), 'Long/index.html');
  await writeFile(file, longFilm());
  const { page } = await bench.openApp();
  await openFilm(page, 'Long');
  const read = () => readFile(file, 'utf8');
  // The app writes ids into the film's file after opening it. Without this wait, that write could
  // pass for the save of the first move.
  while (!(await read()).includes('data-vna-id')) await page.waitForTimeout(100);
  await page.waitForTimeout(3000);
  const frame = page.frames().at(-1)!;
  const clip = page.locator('[data-timeline-focus-id$="#clip-152"]');
  const startOf = `document.querySelector('#clip-152').dataset.start`;

  const tries: Record<'slow' | 'shown' | 'written', number>[] = [];
  for (let turn = 0; turn < TRIES; turn += 1) {
    const { x, y, width, height } = (await clip.boundingBox())!;
    const slow = await dragAround(page, x + width / 2, y + height / 2);
    // Even turns let go 6 px to the right of where the clip was taken, odd turns 6 px to the left,
    // so the clip stays near its place over the five turns.
    await page.mouse.move(x + width / 2 + (turn % 2 ? -6 : 6), y + height / 2);
    const [text, before] = [await read(), await frame.evaluate<string>(startOf)];
    // The watch on the file starts before the release, or a quick save could be over before anyone
    // looked. It compares with the text read just above, so that read must come first too.
    const saved = (async () => {
      while ((await read()) === text) await soon();
      return Date.now();
    })();
    const shown = await pressToPaint(page, frame, `${startOf} !== "${before}"`, () => page.mouse.up());
    // The save is stamped with Date.now() here and the input in the page, so lastInput has to be
    // wall-clock time as well.
    tries.push({ slow, shown, written: (await saved) - (await page.evaluate<number>('lastInput')) });
    await page.waitForTimeout(500);
  }
  const paintings = [];
  for (let turn = 0; turn < TRIES; turn += 1) {
    // The condition is true from the start, so only the next picture is waited for.
    paintings.push(await pressToPaint(page, frame, 'true', () => page.keyboard.press('Shift')));
  }
  const painting = median(paintings);
  const text = await read();
  // The path climbs out of the film's folder to the one above it, so this write does not touch the
  // open project.
  const writing = await timed(TRIES, () => writeFile(join(file, '../../beside.html'), text));

  const others = await trimZoomScroll(page, clip);

  const bare = await bench.page();
  const follows = 'onpointermove = ({ x }) => (box.style.left = x + "px")';
  await bare.goto(
    (await bench.serve(`<p id="box" style="position: absolute">Clip</p><script>${follows}</script>`)).address,
  );
  const reference = await dragAround(bare, 700, 700);

  const middle = (what: 'shown' | 'written') => median(tries.map((one) => one[what]));
  const film = `${CLIPS} clips, ${SECONDS / 60} min`;
  const frames = { drag: tries.map(({ slow }) => slow), ...others };
  return [
    ...Object.entries(frames).map(([what, slow]): Figure => ({
      what: `${film}, ${what}: slow frames`,
      unit: 'ms',
      goal: 17,
      value: median(slow),
      reference,
      beside: 'a box on an empty page',
    })),
    {
      what: `${film}, move: shown`,
      unit: 'ms',
      goal: 50,
      value: middle('shown'),
      reference: painting,
      beside: 'the frame’s next picture',
    },
    {
      what: `${film}, move: saved`,
      unit: 'ms',
      goal: 300,
      value: middle('written'),
      reference: writing,
      beside: 'writing the file alone',
    },
  ];
};
