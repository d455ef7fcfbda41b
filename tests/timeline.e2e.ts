/*
 * Works the timeline with mouse and keys and checks each gesture in the film's HTML on disk. The
 * pattern is the same throughout: wait until the app has written its ids, keep the text, do a
 * step, keep the text again, then undo and compare to the letter. All tests share one app, so the
 * later ones first go back to the start page. `readFilm` reads the file as it is, while
 * `readSaved` waits for pending saves first.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  /** There one scene follows the other, where they overlap in the film itself. */
  const prepare = async (projects: string) => {
    // The first scene now ends at 5 seconds instead of 5.5, and the second lasts 4 and lies in the
    // same row. `replace` does nothing when its text isn't found, so a change to the launch film's
    // attributes has to be followed here.
    const page = join(projects, 'Cut/index.html');
    const film = (await readFile(page, 'utf8'))
      .replace('data-start="0" data-duration="5.5"', 'data-start="0" data-duration="5"')
      .replace('data-duration="5" data-track-index="3"', 'data-duration="4" data-track-index="2"');
    await writeFile(page, film);
    await writeFile(join(projects, 'Cut/project.json'), JSON.stringify({ name: 'Two scenes' }));
  };
  app = await openAppInTab({ Ferry: 'launch', Cut: 'launch', Talk: 'talk' }, { prepare });
  await app.page().evaluate('globalThis.__studioAutomation = true');
});
afterAll(() => app.close());

const readFilm = (name = 'Ferry') => readFile(join(app.projects, name, 'index.html'), 'utf8');

/** One step may be written in two parts: where a clip is, and what lies in front of what. */
async function readSaved(name?: string) {
  // Without this wait the text could be caught between the two parts of one step, and an undo
  // would never lead back to it.
  await app.page().evaluate('__studioTest.film.saves.settle()');
  return readFilm(name);
}

test('what is drawn in a clip’s lanes, pulled at its edge and dragged over other rows is a step each, undone to the letter', async () => {
  const page = app.page();
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  const clip = (name: RegExp) => page.getByRole('gridcell', { name });
  await clip(/^First boat/).waitFor();
  // The app adds ids to the film after opening it. A first text taken earlier would lack them, and
  // the last undo could not match it.
  await expect.poll(() => readFilm()).toContain('data-vna-id');
  const texts = [await readFilm()];
  // Waits until the step shows in the file, then keeps the settled text as the state that the next
  // undo has to return to.
  const written = async (what: RegExp) => {
    await expect.poll(() => readFilm()).toMatch(what);
    texts.push(await readSaved());
  };

  await clip(/^First boat/).dblclick();
  // By keys: beside a keyframe lies the way to the next one.
  await page
    .getByRole('button', { name: /^Opacity keyframe/ })
    .first()
    .press('ArrowRight');
  await page.keyboard.press('Enter');
  await page.getByRole('radio', { name: 'Overshoot' }).click();
  await written(/back\.out\(1\.7\)/);
  await page.keyboard.press('Escape');

  await clip(/^Morning/).dblclick();
  const level = page.locator('[data-automation-lane=volume]');
  await level.scrollIntoViewIfNeeded();
  await level.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Dip' }).click();
  await written(/data-automation/);
  await page.getByRole('slider', { name: 'Fade in, Morning' }).press('ArrowRight');
  // One press of the arrow key moves the fade from nothing to 0.1 seconds.
  await written(/data-fade-in="0\.1"/);

  // From the bottom of the pictures to above the titles: it covers them on the picture too.
  const from = (await clip(/^Harbour at/).boundingBox())!;
  // Grabs the clip 60 pixels in and 8 below its upper edge, away from the ends, where a pull would
  // change its length.
  await page.mouse.move(from.x + 60, from.y + 8);
  await page.mouse.down();
  await page.mouse.move(from.x + 60, from.y - 30, { steps: 4 });
  await clip(/^First boat/).scrollIntoViewIfNeeded();
  // Measured only after scrolling and with the button still down, because scrolling moves the rows
  // under the pointer.
  const top = (await clip(/^First boat/).boundingBox())!;
  // One pixel above the upper edge of First boat lies outside its row, so the drop lands in front
  // of the titles and not among them.
  await page.mouse.move(from.x + 60, top.y - 1, { steps: 4 });
  await page.mouse.up();
  await written(/id="harbour"[^>]*z-index/);

  // Five texts were kept: the start and one for each of four steps. The last is what the film says
  // now, so four undos lead back through the other four, newest first.
  for (const text of texts.slice(0, -1).toReversed()) {
    await page.keyboard.press('Control+z');
    await expect.poll(() => readFilm()).toBe(text);
  }
});

test('by keys alone a clip is nudged, taken to another row and past its neighbour; each is one step', async () => {
  const page = app.page();
  const first = await readFilm();
  const clip = (name: RegExp) => page.getByRole('gridcell', { name });
  // Chooses the clip first, since the keys below act on what is chosen.
  await clip(/^Always a light/).click();
  const texts = [first];
  // Each pair is a key press and what it must leave in the file. The last one looks at the
  // neighbour: the pattern takes any start of `every-morning` other than 1.6, so it matches as
  // soon as that clip has given way.
  for (const [press, written] of [
    ['Alt+Shift+ArrowRight', /id="always-light"[^>]*data-start="7\.2"/],
    // The row above is free at its time.
    ['Alt+ArrowUp', /id="always-light"[^>]*data-track-index="6"/],
    ['Shift+q', /id="every-morning"[^>]*data-start="(?!1\.6")/],
  ] as const) {
    await page.keyboard.press(press);
    await expect.poll(() => readFilm()).toMatch(written);
    texts.push(await readSaved());
  }
  for (const text of texts.slice(0, -1).toReversed()) {
    await page.keyboard.press('Control+z');
    await expect.poll(() => readFilm()).toBe(text);
  }
});

test('a press where two clips meet lets one give way to the other; the length is drawn, and each is a step', async () => {
  const page = app.page();
  const home = page.getByRole('button', { name: 'Home' });
  // The test before leaves a film open, and the list to pick from is on the start page. Run alone,
  // the test may already be there.
  if (await home.isVisible()) await home.click();
  await page
    .getByRole('button', { name: /Two scenes/ })
    .first()
    .click();
  const read = () => readFile(join(app.projects, 'Cut/index.html'), 'utf8');
  const second = page.getByRole('gridcell', { name: /^The lighthouse/ });
  await second.waitFor();
  await expect.poll(read).toMatch(/id="lighthouse"[^>]*data-vna-id/);
  const before = await read();

  const seam = (await second.boundingBox())!;
  // Two pixels inside the second clip is close enough to the seam for its badge to appear.
  await page.mouse.move(seam.x + 2, seam.y + seam.height / 2);
  await page.locator('[data-seam-badge]').click();
  await page.getByRole('button', { name: 'Cross fade' }).click();
  await expect.poll(read).toMatch(/id="lighthouse"[^>]*data-transition="cross-fade" data-transition-duration="0.8"/);
  // The text with the 0.8 second fade is kept as the first goal of the undos below.
  const faded = await read();
  await page.keyboard.press('Escape');

  const end = (await page.locator('[data-transition-end]').boundingBox())!;
  await page.mouse.move(end.x + 4, end.y + 5);
  await page.mouse.down();
  // Pulls far past the limit on purpose. The second scene lasts 4 seconds, so its half, 2, is the
  // longest fade, although the first with its 5 would allow 2.5.
  await page.mouse.move(end.x + 300, end.y + 5, { steps: 4 });
  await page.mouse.up();
  // Neither clip is ever covered for more than half of its time.
  await expect.poll(read).toContain('data-transition-duration="2"');

  const film = page.frameLocator('[data-film-box] iframe').last();
  const seen = film.locator('#harbour').evaluate(async (first) => {
    const { __player: player } = window as unknown as { __player: { renderSeek: (at: number) => Promise<unknown> } };
    const seenAt = async (seconds: number) => {
      await player.renderSeek(seconds);
      return getComputedStyle(first).visibility;
    };
    // The first scene ends at 5 and the fade adds 2 seconds, so its harbour must still be seen at
    // 6.9 and be gone at 7.1.
    return [await seenAt(6.9), await seenAt(7.1)];
  });
  expect(await seen).toEqual(['visible', 'hidden']);

  // Two undos for two steps: the long pull counts once, however many moves the mouse made, and the
  // fade itself once.
  for (const text of [faded, before]) {
    await page.keyboard.press('Control+z');
    await expect.poll(read).toBe(text);
  }

  // Held by its name, at the upper edge, it passes its neighbour and stays in the row.
  const held = (await second.boundingBox())!;
  await page.mouse.move(held.x + 60, held.y + 6);
  await page.mouse.down();
  await page.mouse.move(held.x - 300, held.y + 4, { steps: 6 });
  await page.mouse.up();
  // Dragged 360 pixels to the left, the second scene takes the start of the film, still in row 2.
  await expect.poll(read).toMatch(/id="lighthouse"[^>]* data-start="0"[^>]* data-track-index="2"/);
});

test('a video takes the sound along that was detached from it a moment before', async () => {
  const page = app.page();
  const home = page.getByRole('button', { name: 'Home' });
  if (await home.isVisible()) await home.click();
  await page
    .getByRole('button', { name: /The first boat, a talk/ })
    .first()
    .click();
  const video = page.getByRole('gridcell', { name: /^The talk/ }).first();
  await video.waitFor();
  await expect.poll(() => readFilm('Talk')).toContain('data-vna-id');
  // The ids can be in the file while the film is still opening, and a click or key at that time
  // could miss.
  await page.getByText('Opening the film').waitFor({ state: 'hidden' });
  const first = await readFilm('Talk');

  const { x, y } = (await video.boundingBox())!;
  await page.mouse.click(x + 100, y + 8);
  // The drag follows at once, without waiting for the detached sound to reach the file. That short
  // gap is what the test is about.
  await page.keyboard.press('Control+Shift+D');
  await page.mouse.move(x + 100, y + 8);
  await page.mouse.down();
  await page.mouse.move(x + 160, y + 8, { steps: 4 });
  await page.mouse.up();
  // Lists the video and audio tags in the order of the file, each with its name and its start in
  // seconds.
  const starts = async () => [...(await readFilm('Talk')).matchAll(/<(video|audio)[^>]* data-start="([\d.]+)"/g)];
  await expect.poll(async () => (await starts()).map(([, tag]) => tag)).toEqual(['video', 'audio']);
  // Polled on its own, since the file may already hold both tags while the drag is not yet
  // written.
  await expect.poll(async () => Number((await starts())[0]![2])).toBeGreaterThan(1);
  const [picture, sound] = await starts();
  expect(sound![2]).toBe(picture![2]);

  // One undo for the drag, which moved both clips, and one for the detaching.
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await expect.poll(() => readFilm('Talk')).toBe(first);
});
