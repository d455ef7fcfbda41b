/*
 * Moves animated elements by hand and checks where they stand at five times and what the files
 * say. `placesNow` reads the middle of each element from the picture, `placesAtAllTimes` does so
 * at each of `TIMES`, and `drag` pulls one along with the mouse. What is expected is a copy of the
 * places before, altered just where the edit should count, so a shift at another time or of
 * another element fails as well. The tests share one film: the first and the last undo their work,
 * while the two between leave theirs, which is why places are measured anew.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { giveEditIds, openFilmByHand, type Hands } from './handEdits.testkit.ts';

let app: AppInTab;
let hands: Hands;
beforeAll(async () => {
  app = await openAppInTab(
    { Moving: 'tests/films/moving' },
    { prepare: (projects) => giveEditIds(join(projects, 'Moving')) },
  );
  hands = await openFilmByHand(app.page(), join(app.projects, 'Moving'), /Moving things/);
});
afterAll(() => app.close());

const OFTEN = { interval: 20 };
/**
 * Both files as one text, so that a change in either of them shows.
 */
const readFilms = async () => (await hands.read()) + (await hands.read('compositions/card.html'));

/** In the film each of them moves from second 1 to 3. `inside` lies in a mounted scene. */
const MOVED = ['to', 'from', 'from-to', 'frames', 'list', 'label', 'path', 'loop-0', 'inside'];
/** One shares its animation, the place of the other is worked out. */
const FIXED = ['pair-1', 'computed'];
const PLAYHEAD = 2;
/**
 * Before the move, at its start, half-way, at its end, and well after it.
 */
const TIMES = [0, 1, PLAYHEAD, 3, 5];

/** The middle of each element, in pixels of the film. */
type Places = Record<string, [number, number]>;

/**
 * Measured from the box on screen, so transforms count. Whole pixels let places be compared with
 * `toEqual`.
 */
const placesNow = (): Promise<Places> =>
  hands.picture.locator('html').evaluate(`Object.fromEntries(
    ${JSON.stringify([...MOVED, ...FIXED, 'still'])}.map((id) => {
      const { x, y, width, height } = document.getElementById(id).getBoundingClientRect();
      return [id, [Math.round(x + width / 2), Math.round(y + height / 2)]];
    }),
  )`);
const placeOf = async (id: string) => (await placesNow())[id]!;

/**
 * One time after the other, as there is just one playhead. It is left at 5, so whoever needs
 * another time has to seek again.
 */
async function placesAtAllTimes() {
  const places: Record<number, Places> = {};
  for (const time of TIMES) {
    await hands.seek(time);
    places[time] = await placesNow();
  }
  return places;
}

/** By (40, 20). Answers where the hand has left it; `fixed`: it does not follow. */
async function drag(id: string, { fixed, key }: { key?: string; fixed?: true } = {}) {
  const { page } = hands;
  const box = (await page.locator('[data-film-box]').boundingBox())!;
  // Pixels of the screen for one of the film, which is 1280 wide. In a box of 640 this is 0.5, and
  // a drag by 40 in the film takes the mouse 20 on the screen.
  const scale = box.width / 1280;
  // The corners of what was chosen before would lie over its neighbours.
  await hands.run('studio().selectOnStage(null, null)');
  // Without this wait the press could still land on the old corners.
  await page.locator('[data-stage-selection]').waitFor({ state: 'detached' });
  const [x, y] = await placeOf(id);
  if (key) await page.keyboard.down(key);
  await page.mouse.move(box.x + x * scale, box.y + y * scale);
  await page.mouse.down();
  await page.mouse.move(box.x + (x + 40) * scale, box.y + (y + 20) * scale, { steps: 2 });
  // What it lines up with may draw it a few pixels further; its box says where to.
  const hasFollowed = async () => {
    const [drawnX, drawnY] = await hands.middleOf('[data-stage-selection]');
    const [atX, atY] = await placeOf(id);
    // Two things have to hold: the element has gone more than 29 of the 40 pixels, which leaves
    // room for lining up, and it lies less than one pixel of the film from the middle of its box.
    return atX > x + 29 && Math.hypot((drawnX - box.x) / scale - atX, (drawnY - box.y) / scale - atY) < 1;
  };
  if (!fixed) await expect.poll(hasFollowed, { ...OFTEN, message: id }).toBe(true);
  // Read while the button is still down. What is saved afterwards has to match what the hand saw.
  const left = await placeOf(id);
  await page.mouse.up();
  // The key is let go after the mouse, so the drag still ends as one with Alt.
  if (key) await page.keyboard.up(key);
  return left;
}

test('what moves is dragged to another place at the playhead, or with Alt at every time; one undo for each', async () => {
  // Holds this very frame. A reload puts another in its place, and `isConnected` turns false.
  const frame = await hands.page.locator('[data-film-box] iframe').elementHandle();
  const texts = [await readFilms()];
  // Waits for the files to differ from the last text kept, then keeps the new one. `texts` so
  // becomes the list of states that undo has to walk back through.
  async function saved() {
    await expect.poll(readFilms, OFTEN).not.toBe(texts.at(-1));
    await hands.rest();
    texts.push(await readFilms());
  }
  const before = await placesAtAllTimes();
  // A deep copy, since the changes below would otherwise reach `before` too.
  const wanted = structuredClone(before);

  await hands.seek(PLAYHEAD);
  for (const id of MOVED) {
    // Just the place at second 2 may change; those at 0, 1, 3 and 5 stay as they were.
    wanted[PLAYHEAD]![id] = await drag(id);
    await saved();
  }
  for (const id of FIXED) {
    await drag(id, { fixed: true });
    // The agent would take it there.
    await hands.page.getByText('Moves it to where the arrow points').waitFor();
    await hands.page.keyboard.press('Escape');
    await expect.poll(() => placeOf(id), OFTEN).toEqual(before[PLAYHEAD]![id]);
  }
  // The arrows drawn for the fixed ones must not have written anything.
  expect(await readFilms()).toBe(texts.at(-1));

  // With Alt the whole animation shifts. If the element goes from 200 to 240 at the playhead, one
  // that stood at 100 at another time is expected at 140 there.
  const [[x, y], [wasX, wasY]] = [await drag('pair-1', { key: 'Alt' }), before[PLAYHEAD]!['pair-1']!];
  for (const time of TIMES) {
    const [right, down] = before[time]!['pair-1']!;
    wanted[time]!['pair-1'] = [right + x - wasX, down + y - wasY];
  }
  await saved();

  // Where a tween has brought it to rest, that tween's end is meant.
  await hands.seek(5);
  // At 5 the element rests where its move ended at 3, so both times get the new place.
  wanted[3]!.to = wanted[5]!.to = await drag('to');
  await saved();

  expect(await placesAtAllTimes(), 'shown in place').toEqual(wanted);
  expect(await frame!.evaluate(({ isConnected }) => isConnected), 'without a reload').toBe(true);
  // So far the picture was changed in place. Built anew from the files, it has to show the same,
  // or what was written differs from what was shown.
  await hands.run('film.picture.reload()');
  await expect.poll(() => frame!.evaluate(({ isConnected }) => isConnected), OFTEN).toBe(false);
  await hands.rest();
  expect(await placesAtAllTimes(), 'after a reload').toEqual(wanted);

  // Twelve texts were kept: the first, nine for `MOVED`, one for Alt and one for the end of `to`.
  // `slice(1)` leaves out the present one, so eleven undos follow, each leading to exactly the
  // text before.
  for (const text of texts.toReversed().slice(1)) {
    await hands.run('film.history.step("undo")');
    expect(await readFilms()).toBe(text);
  }
  await hands.rest();
  expect(await placesAtAllTimes()).toEqual(before);
});

test('a point of a drawn path is dragged alone', async () => {
  const { page } = hands;
  const before = await placesAtAllTimes();
  await hands.seek(1);
  await hands.choose('path');
  const points = page.locator('[data-motion-path] rect');
  await expect.poll(() => points.count(), OFTEN).toBe(3);
  const last = (await points.last().boundingBox())!;
  const scale = (await page.locator('[data-film-box]').boundingBox())!.width / 1280;
  await hands.drag([last.x + last.width / 2, last.y + last.height / 2], [40 * scale, 20 * scale]);
  // This text is the old last point in the file; once it is gone, the drag has been written.
  await expect.poll(readFilms, OFTEN).not.toContain('{ x: 200, y: 0 }]');
  await hands.rest();

  const after = await placesAtAllTimes();
  // The start at second 1 has to stay, and at 3 nothing but `path` may differ. A precision of -0.5
  // allows about 1.6 pixels either way, as 10 to the power of 0.5, halved, is 1.58.
  const [endX, endY] = before[3]!.path!;
  expect(after[1]).toEqual(before[1]);
  expect(after[3]).toEqual({ ...before[3], path: [expect.closeTo(endX + 40, -0.5), expect.closeTo(endY + 20, -0.5)] });
});

test('a move is bent into an arc, whose point is a keyframe that can be taken away', async () => {
  const { page } = hands;
  await hands.seek(PLAYHEAD);
  await hands.choose('label');
  const inspector = page.getByRole('region', { name: 'Inspector' });
  if (!(await inspector.isVisible())) await page.getByRole('button', { name: 'More actions' }).click();
  // Takes the first line that names the element, so its animation has to stand on one line.
  const written = async () => (await hands.read()).split('\n').find((line) => line.includes('"#label"'));
  await inspector.getByRole('button', { name: /^Moves/ }).click();
  await inspector.getByRole('radio', { name: 'Curved' }).click();
  // Three points are the start, the bend and the end. Once the keyframe is removed, the pattern
  // below wants two.
  await expect.poll(written, OFTEN).toMatch(/path: \[\{x: [^}]+\}, \{[^}]+\}, \{[^}]+\}\]/);
  await hands.typeInInspector('Bend', '2');
  await expect.poll(written, OFTEN).toContain('curviness: 2');
  await inspector.getByRole('button', { name: 'Remove position keyframe' }).click();
  await expect.poll(written, OFTEN).toMatch(/path: \[\{[^}]+\}, \{[^}]+\}\]/);
  await inspector.getByRole('radio', { name: 'Straight' }).click();
  await expect.poll(written, OFTEN).not.toContain('motionPath');
});

test('what is chosen follows the pointer between two presses of a key, and does so again in the film', async () => {
  const { page } = hands;
  const [text, before] = [await hands.read(), await placesAtAllTimes()];
  const [x, y] = before[3]!.still!;
  await hands.seek(4);
  await hands.choose('still');
  const box = (await page.locator('[data-film-box]').boundingBox())!;
  const scale = box.width / 1280;
  const point = (right: number) => page.mouse.move(box.x + (x + right) * scale, box.y + y * scale);
  // The pointer waits in a corner, away from the element, before the key starts the recording.
  await page.mouse.move(box.x + 2, box.y + 2);
  await page.keyboard.press('r');
  await page.getByText('follows the pointer as soon as').waitFor();
  // Waits at each stop until the element has come along, so that no stop is passed before it was
  // followed.
  for (const right of [0, 30, 60, 90, 120]) {
    await point(right);
    await expect.poll(async () => (await placeOf('still'))[0], OFTEN).toBeCloseTo(x + right, -0.5);
  }
  await page.keyboard.press('r');
  await expect.poll(hands.read, OFTEN).not.toBe(text);
  await hands.rest();

  const after = await placesAtAllTimes();
  // Recording began at second 4: the place at 3 has to be untouched, and at 5 the element rests
  // 120 pixels further right, where the pointer stopped.
  expect([after[3], after[5]]).toEqual([
    before[3],
    { ...before[5], still: [expect.closeTo(x + 120, -0.5), expect.closeTo(y, -0.5)] },
  ]);
  // One step takes back the whole recording, however many stops it had.
  await hands.run('film.history.step("undo")');
  expect(await hands.read()).toBe(text);
});
