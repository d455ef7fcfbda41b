/*
 * Works the stage and the timeline of one film by mouse and keys, and checks the outcome in the
 * page, in the film's frame or in index.html. A single app and page serve all the tests, in order:
 * each takes over the film, the playhead and the open panels as the one before left them, so
 * several end by putting something back. The small helpers at the top are functions because the
 * elements behind them come and go.
 */
import { readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { giveEditIds } from './handEdits.testkit.ts';

let app: AppInTab;
let page: Page;
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const clip = (name: RegExp) => page.getByRole('gridcell', { name });
const tile = () =>
  page
    .getByRole('main')
    .getByRole('listitem')
    .filter({ hasText: /frames/i })
    .getByRole('button')
    .first();
const seekBar = () => page.getByRole('slider', { name: 'Seek playhead' });
const time = async () => Number(await seekBar().getAttribute('aria-valuenow'));
/** The page allows nothing that is evaluated in itself, as a wait for a function would be. */
const painted = () =>
  vi.waitFor(
    async () => expect(await page.evaluate("document.querySelector('vantora-player')?.painted")).toBeTruthy(),
    { timeout: 90_000 },
  );
/**
 * Clicks the bar at a share of its present width. On a bar 1000 wide, 0.6 is a click at 600; the
 * film is 10 long, so the time becomes about 6.
 */
async function seekTo(share: number) {
  const { width } = (await seekBar().boundingBox())!;
  await seekBar().click({ position: { x: width * share, y: 9 } });
}

beforeAll(async () => {
  app = await openAppInTab({ Frames: 'frames' }, { prepare: (projects) => giveEditIds(join(projects, 'Frames')) });
  page = app.page();
  // As the person's choice: on a busy machine the app would lower it, and keeps only a film in full while it is closed.
  await page.evaluate("localStorage.setItem('vna-preview-quality', '1')");
  await tile().click();
  await clip(/^Title/).waitFor();
  // A clip in the timeline does not yet mean a picture on the stage, so the tests wait for the
  // player to have painted as well.
  await painted();
});
afterAll(() => app.close());

test('the bar seeks, the levels follow the sound, and a scene is entered and left at the same moment', async () => {
  await seekTo(0.6);
  // One digit of precision allows less than 0.05 to either side, since a click lands on a pixel
  // and not on an exact time.
  await expect.poll(time).toBeCloseTo(6, 1);

  await button('More timeline options').click();
  await page.getByRole('menuitemcheckbox', { name: 'Audio meters' }).click();
  await page.keyboard.press('Escape');
  await button('Enable loop playback').click();
  // The button that was clicked has the focus, but not the key.
  await page.keyboard.press('Space');
  // Had the key pressed the focused button, looping would be off again and the button would not
  // carry this name.
  await button('Disable loop playback').waitFor();
  // The height of the meter is read from a style property; a value such as 42% becomes 42, and one
  // that is not set becomes NaN, which fails both checks.
  const level = () =>
    page.locator('[data-meter=""]').evaluate((bar) => Number.parseFloat(bar.style.getPropertyValue('--peak')));
  await expect.poll(level).toBeGreaterThan(10);
  // By key: the bar may have gone to rest meanwhile.
  await page.keyboard.press('Space');
  await expect.poll(level).toBe(0);

  // Playing has moved the playhead, so it is set again. Leaving the scene must later bring back
  // this same moment.
  await seekTo(0.6);
  await clip(/^Badge/)
    .last()
    .dblclick();
  await page.getByRole('navigation', { name: 'Composition navigation' }).waitFor();
  await expect.poll(() => clip(/^Title/).count()).toBe(0);
  await button('Back to Film').click();
  await clip(/^Title/).waitFor();
  expect(await page.getByRole('navigation', { name: 'Composition navigation' }).count()).toBe(0);
  await expect.poll(time).toBeCloseTo(6, 1);
});

test('a scene that is mounted twice is entered as the one that was pressed, and left by the empty timeline', async () => {
  // The scene has the same name at both places, so the text in its disc tells them apart: B
  // belongs to the last one, which was pressed.
  const mark = () => page.frameLocator('[data-film-box] iframe').last().locator('.disc').allTextContents();
  await clip(/^Badge/)
    .last()
    .dblclick();
  await expect.poll(mark).toEqual(['B']);
  // It has no timed parts, and is one clip.
  await expect.poll(() => clip(/^Badge/).count()).toBe(1);
  // The point has to lie where the grid holds no clip, because a double click on a clip would mean
  // that clip.
  await page.getByRole('grid', { name: 'Timeline track view' }).dblclick({ position: { x: 500, y: 150 } });
  await clip(/^Title/).waitFor();
});

test('a press on a tick of the bar goes exactly there, and can be drawn on', async () => {
  const tick = page.locator('[data-graphic-tick$="title"]');
  // The hover is forced, as the tick is small and another element may lie over it; the pointer is
  // placed there all the same.
  await tick.hover({ force: true });
  await page.mouse.down();
  // Exactly 2, with no tolerance: the press takes the time of the tick and not that of the pixel.
  // The button stays down, and drawing on to 0.4 of the bar gives 4.
  await expect.poll(time).toBe(2);
  const { x, y, width } = (await seekBar().boundingBox())!;
  await page.mouse.move(x + width * 0.4, y, { steps: 3 });
  await page.mouse.up();
  await expect.poll(time).toBeCloseTo(4, 1);
});

test('a title stays where the hand has left it while an older state of its film is being loaded', async () => {
  await seekTo(0.6);
  const frames = page.locator('[data-film-box] iframe');
  const titleOf = (frame: typeof frames) => frame.contentFrame().locator('#title');
  /** Pixels of the film. */
  const heightOf = async (frame: typeof frames) => (await titleOf(frame).boundingBox())!.y;
  // A load still under way would have a second frame, and the heights below would be measured in
  // the wrong one.
  await expect.poll(() => frames.count()).toBe(1);
  const start = await heightOf(frames);
  const { x, y, width, height } = (await page.locator('[data-film-box]').boundingBox())!;
  // The title is taken hold of and carried up by a fifth of the box's height. In a box 400 high
  // that is 80, which is past the 70 asked for.
  await page.mouse.move(x + width * 0.2, y + height * 0.64);
  await page.mouse.down();
  await page.mouse.move(x + width * 0.2, y + height * 0.44, { steps: 4 });
  await expect.poll(() => heightOf(frames)).toBeLessThan(start - 70);

  const file = join(app.projects, 'Frames/index.html');
  const read = () => readFile(file, 'utf8');
  // While the hand still holds the title, the file changes from outside. That loads a second
  // frame, where the title is at its old height because the drag is not saved yet.
  await writeFile(file, (await read()).replace('<h1 ', '<p id="theirs"></p><h1 '));
  await expect.poll(() => frames.count()).toBe(2);
  await expect.poll(() => heightOf(frames.last())).toBeCloseTo(start, 0);
  // Taken with the outside change already in it, so undoing the drag must leave that change alone.
  const before = await read();
  // Requests for the preview are held until answer is called. This stretches the moment between
  // letting go and the new load, in which the title could jump back.
  let answer!: () => void;
  const asked = new Promise<void>((settle) => (answer = settle));
  await page.route(/\/preview\//, async (route) => {
    await asked;
    await route.continue();
  });
  await page.mouse.up();
  await expect.poll(read).not.toBe(before);
  // The frame in view is still the one that was dragged in, and its title has to keep its new
  // place while the load is held up.
  expect(await heightOf(frames.first())).toBeLessThan(start - 70);

  answer();
  // For a moment there is one frame because the next load has not begun.
  const theirs = () => frames.last().contentFrame().locator('#theirs').count();
  await expect.poll(async () => [await frames.count(), await theirs()]).toEqual([1, 1]);
  // Handlers that are still running are waited for, so that none of them reaches into the steps
  // that follow.
  await page.unrouteAll({ behavior: 'wait' });
  expect(await heightOf(frames.first())).toBeLessThan(start - 70);
  await page.keyboard.press('ControlOrMeta+z');
  await expect.poll(read).toBe(before);
});

test('a chosen thing is dragged by what lies in it, which a press without movement chooses', async () => {
  await clip(/^Badge/)
    .last()
    .click();
  await page.getByRole('toolbar', { name: 'Badge tools' }).waitFor();
  const { x, y, width } = (await page.locator('[data-film-box]').boundingBox())!;
  // The film is 1280 wide in its own measure. In a box 640 wide the scale is 0.5, and the film's
  // point 1140, 500 lies 570, 250 from the corner.
  const scale = width / 1280;
  await page.mouse.move(x + 1140 * scale, y + 500 * scale);
  await page.mouse.down();
  await page.mouse.move(x + 1090 * scale, y + 480 * scale, { steps: 4 });
  await page.mouse.up();
  const host = async () =>
    /<div id="badge-two"[^>]*>/.exec(await readFile(join(app.projects, 'Frames/index.html'), 'utf8'))?.[0];
  await expect.poll(host).toMatch(/translate|left: /);
  // The pointer is where the drag ended, so it lies on the same inner thing as before. Pressed
  // without moving, that thing is chosen, and the tools of Badge go away.
  await page.mouse.click(x + 1090 * scale, y + 480 * scale);
  await page.getByRole('toolbar', { name: 'Badge tools' }).waitFor({ state: 'detached' });
});

test('the keys are the film’s while its words are typed, and the screen’s again afterwards', async () => {
  const title = page.frameLocator('[data-film-box] iframe').last().locator('#title');
  await seekTo(0.6);
  await title.waitFor();
  const { x, y, width, height } = (await page.locator('[data-film-box]').boundingBox())!;
  // The same point as in the drag test, which works because the undo there has put the title back.
  await page.mouse.dblclick(x + width * 0.2, y + height * 0.64);
  await page.locator('[data-stage-overlay][data-typing]').waitFor();
  await page.keyboard.type('Typed');
  await page.keyboard.press('Shift+Enter');
  await page.keyboard.type('twice');
  await page.keyboard.press('Enter');
  await expect.poll(() => readFile(join(app.projects, 'Frames/index.html'), 'utf8')).toContain('>Typed<br>twice</h1>');

  // The shortcut hides the chat, which proves that keys reach the screen again. The click then
  // brings the chat back for the tests after this one.
  await page.keyboard.press('ControlOrMeta+\\');
  await button('Show chat').click();
});

test('what is on the picture is chosen from the list of layers, which follows the moment', async () => {
  const shelf = page.getByRole('region', { name: 'Media' });
  await seekTo(0.3);
  await shelf.getByRole('tab', { name: 'Layers' }).click();
  const title = shelf.getByRole('treeitem', { name: 'Title' });
  await title.click();
  await expect.poll(() => title.getAttribute('aria-selected')).toBe('true');
  // This is about 9.7 of 10, a moment at which nothing is on the picture, so the list has to be
  // empty.
  await seekTo(0.97);
  await shelf.getByText('Nothing is on the picture now').waitFor();
  await page.keyboard.press('Escape');
  await shelf.getByRole('tab', { name: 'Media' }).click();
  // The next test expects to find the playhead at 6 when it comes back from the video.
  await seekTo(0.6);
  await expect.poll(time).toBeCloseTo(6, 1);
});

test('a video of the shelf plays in a tab of its own, and the film is back as it was', async () => {
  await button('Show numbered.mp4').click();
  await expect
    .poll(() =>
      page
        .locator('[data-clip-grid] video')
        .evaluate((video: { currentTime?: number } & EventTarget) => video.currentTime),
    )
    .toBeGreaterThan(0);
  await button('Back to the timeline').click();
  expect([await page.locator('[data-clip-grid]').count(), await time()]).toEqual([0, expect.closeTo(6, 1)]);
  await button('Tab before').click();
  await page.getByRole('tab', { name: 'numbered.mp4' }).press('Delete');
  await page.getByRole('tab', { name: 'Film', selected: true }).waitFor();
});

test('a film that was left for a look at Home is the same one again, unless it has changed meanwhile', async () => {
  const film = () => page.frameLocator('[data-film-box] iframe').last();
  const home = async () => {
    await button('Home').click();
    await tile().waitFor();
  };
  // The mark is set in the living document and not in the file. It would be lost with any reload,
  // so finding it later proves that the same document was kept.
  await film()
    .locator('body')
    .evaluate((body) => body.setAttribute('data-kept', ''));
  await home();
  // What runs under the pointer is another copy.
  await tile().hover();
  await tile().locator('[data-painted]').waitFor();
  await tile().click();
  await clip(/^Title/).waitFor();
  // The document is the same, but the time is 0 and not the 6 at which it was left.
  expect([await film().locator('[data-kept]').count(), await time()]).toEqual([1, 0]);

  // The worst moment: just as it is left, before the page has heard what the film's files are.
  const file = join(app.projects, 'Frames/index.html');
  // The changed text is made ready beforehand, so that the handler has nothing to do but write it
  // between the HEAD request and its answer.
  const changed = (await readFile(file, 'utf8')).replace('data-label="Numbered"', 'data-label="Counted"');
  await page.route(/\/preview\//, async (route) => {
    if (route.request().method() === 'HEAD') await writeFile(file, changed);
    await route.continue();
  });
  // Set up before going Home, because that is what sends the request.
  const answered = page.waitForResponse((answer) => answer.request().method() === 'HEAD');
  await home();
  await answered;
  await page.unrouteAll({ behavior: 'wait' });
  await tile().click();
  await clip(/^Counted/).waitFor();
});

test('a folder that is moved away locks the film, and once it is back changes are shown again', async () => {
  const [folder, away] = [join(app.projects, 'Frames'), join(app.projects, '../data/Away')];
  await rename(folder, away);
  await page.getByText('Nothing more is saved here.').waitFor();
  expect(await button('Play').isDisabled()).toBe(true);
  // A handle stays with this one element, whereas a locator would find the frame that takes its
  // place. When the element is no longer connected, the film has been loaded anew.
  const before = await page.locator('[data-film-box] iframe').first().elementHandle();
  await rename(away, folder);
  await page.getByText('Nothing more is saved here.').waitFor({ state: 'detached' });
  // It is loaded anew as it comes back, which would show a change that nobody has told of.
  await expect.poll(() => before!.evaluate(({ isConnected }) => isConnected)).toBe(false);
  // A change made after the return has to show in the timeline, which means that the folder is
  // being watched again.
  const file = join(folder, 'index.html');
  await writeFile(file, (await readFile(file, 'utf8')).replace('data-label="Title"', 'data-label="Heading"'));
  await clip(/^Heading/).waitFor();
});
