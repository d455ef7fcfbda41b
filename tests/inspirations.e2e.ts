/*
 * Follows inspirations from the moment they are saved until an agent gets their files. The service
 * starts before the app, which needs its address, and is closed after it. The first test saves an
 * idea, a link and a video of one's own, sorts them, restarts the app and names one in a prompt.
 * The second goes on in that restarted app and cuts a stretch out of an idea's video, so both ask
 * for the page anew instead of keeping an old one.
 */
import { readdir, readFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab;
beforeAll(async () => {
  house = await openHouse();
  const services = { VANTORA_SIGNIN_SITE: house.address, VANTORA_FLAGS_HOST: house.address };
  app = await openAppInTab(
    { Frames: 'frames' },
    { env: { ...services, VANTORA_TEST_ACCOUNT: 'ada', VANTORA_TEST_KEYCHAIN: '1' } },
  );
});
afterAll(async () => {
  await app?.close();
  await house?.close();
});

/**
 * The page is asked for at each call, so the same helper still works after the restart.
 */
const saved = (name: string) => app.page().locator('[data-clip-card^="saved:"]').filter({ hasText: name });
const openPage = () => app.page().getByRole('button', { name: 'Inspirations', exact: true }).click();

test('an idea, a pasted link and an own video are saved, sorted, found after a restart, and given to an agent', async () => {
  let page = app.page();
  await openPage();
  const idea = page.locator('[data-feed-mounted=true] [data-clip-card^="moment:"]').first();
  // The wall may still be drawing itself anew under the pointer.
  await expect.poll(() => idea.hover().then(() => idea.locator('[data-save-toggle]').count())).toBe(1);
  // The name is what follows the first eight characters of the label: "Expand: Boats" would give
  // "Boats".
  const name = (await idea.getByRole('button', { name: /^Expand/ }).getAttribute('aria-label'))!.slice(
    'Expand: '.length,
  );
  await idea.locator('[data-save-toggle]').click();
  // The pressed state shows that the app has taken the save before the tab is changed.
  await idea.locator('[data-save-toggle][aria-pressed=true]').waitFor();

  await page.getByRole('tab', { name: 'Saved' }).click();
  await saved(name).waitFor();
  const search = page.getByRole('textbox', { name: 'Search moments' });
  // Sends a paste event with its own data, so the machine's clipboard stays untouched. An event
  // made by a script inserts no text by itself; words in the search field could only come from the
  // app.
  async function paste(text: string) {
    await search.evaluate((field, words) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/plain', words);
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    }, text);
  }
  await paste('https://films.example/watch/boat-race');
  await saved('boat race').waitFor();
  await paste('https://www.films.example/watch/boat-race/');
  await page.getByText('You have saved “films.example: boat race” before.').waitFor();
  expect(await search.inputValue()).toBe('');
  await paste('https://films.example/missing');
  await page.locator('[data-pending-save=refused]').getByText('There is no video at this link').waitFor();

  // The wait begins before the click and is awaited after it; begun later, it could miss the
  // chooser.
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Upload a video' }).click();
  await (await choosing).setFiles('dev/films/frames/assets/numbered.mp4');
  await saved('numbered').waitFor();

  await page.getByRole('button', { name: 'New folder' }).click();
  await page.getByRole('textbox', { name: 'New folder' }).fill('Boats');
  await page.keyboard.press('Enter');
  const folder = page.locator('[data-folder="Boats"]');
  await saved('boat race').dragTo(folder);
  await page.getByText('Added “films.example: boat race” to Boats').waitFor();

  await saved('numbered').hover();
  await page.getByRole('button', { name: 'Remove from Inspirations: numbered' }).click();
  // The card must be gone before the undo, or the last wait would be content with the old one.
  await saved('numbered').waitFor({ state: 'detached' });
  // Notices of earlier steps may still be there, so the button is sought in the one about the
  // removal.
  await page.locator('[data-notice]').filter({ hasText: 'Removed' }).getByRole('button', { name: 'Undo' }).click();
  await saved('numbered').waitFor();

  await app.restart();
  page = app.page();
  await openPage();
  await page.getByRole('tab', { name: 'Saved' }).click();
  // Three cards remain: the idea, the boat race and the numbered video. Neither the repeated link
  // nor the refused one has added any.
  await expect.poll(() => saved('').count()).toBe(3);
  await page.getByRole('button', { name: 'Folder Boats, 1' }).click();
  await expect.poll(() => saved('').allInnerTexts()).toEqual([expect.stringContaining('boat race')]);

  // "@" leads there too, folder by folder.
  await page.getByRole('button', { name: 'Back' }).click();
  const prompt = page.getByRole('textbox').first();
  await prompt.pressSequentially('Cut it like @');
  const menu = page.locator('[data-mention-menu]');
  await menu.getByRole('button', { name: /^Ideas/ }).click();
  await menu.getByRole('button', { name: /^Saved/ }).click();
  await menu.getByRole('button', { name: /^Boats/ }).click();
  await menu.getByRole('option', { name: /boat race/ }).click();
  // The pill must be in the prompt before Enter sends it.
  await expect.poll(() => prompt.locator('[data-pill-key]').count()).toBe(1);
  await prompt.press('Enter');
  await expect.poll(() => readFile(app.agentLog, 'utf8').catch(() => '')).toContain('clip.mp4');
  // The project lies in the folder of the person's workspace.
  const all = await readdir(join(app.projects, '..'), { recursive: true });
  // Folders are listed too; those without a dot in their name have no extension and drop out.
  const brought = all.filter((path) => path.includes('refs/inspirations/') && extname(path) !== '');
  // The order of a folder's listing is not fixed, hence the sorting. A second inspiration brought
  // along would repeat these names and fail the comparison.
  expect(brought.map((path) => basename(path)).toSorted()).toEqual(['clip.mp4', 'inspiration.json', 'picture.webp']);
});

test('a stretch of the video that an idea was cut from goes into the prompt', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Home' }).first().click();
  await openPage();
  await page.getByRole('tab', { name: 'Library' }).click();
  // The only one of this name that the library has a video of.
  await page.getByRole('textbox', { name: 'Search moments' }).fill('map sund 1');
  const card = page.locator('[data-clip-card="moment:m1"]');
  await expect.poll(() => card.hover().then(() => card.locator('[data-select-cuts]').count())).toBe(1);
  await card.locator('[data-select-cuts]').click();
  const end = page.getByRole('slider', { name: 'End of the cut' });
  // The cut ends at 0:07.5 here and at 0:06.5 on the button below, so the key press and the drag
  // together take one second off its end.
  await expect.poll(() => end.getAttribute('aria-valuetext')).toBe('0:07.5');
  await end.press('Shift+ArrowLeft');
  const body = page.getByRole('slider', { name: /^Cut: drag/ });
  const { height, width, x, y } = (await body.boundingBox())!;
  // The cut is held by its middle, away from both ends, and is moved straight down in four steps,
  // so that the page sees a drag and not a single jump.
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2, y + height / 2 + 150, { steps: 4 });
  await page.mouse.up();
  await page.getByRole('list', { name: 'Blocks' }).getByText('Your cut').waitFor();
  await page.getByRole('button', { name: 'Use 0:04.0 to 0:06.5' }).click();
  await page.getByRole('textbox').first().getByText('The harbour, 0:04.0 to 0:06.5').waitFor();
});
