/*
 * Talks to the agent through the message box and checks what becomes of the film, of the card of
 * each run and of unsent text. All tests share one page and one project: the first opens the film,
 * and the later ones go on from where it was left. The helpers read the film from disk and look at
 * the last card, which belongs to the newest run.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  app = await openAppInTab({ Ferry: 'launch' });
});
afterAll(() => app.close());

const readFilm = () => readFile(join(app.projects, 'Ferry/index.html'), 'utf8');
const box = (page: Page) => page.getByRole('textbox', { name: 'Message' });
const card = (page: Page) => page.locator('[data-run-id]').last();

async function say(page: Page, words: string) {
  await box(page).click();
  await page.keyboard.type(words);
  await page.keyboard.press('Enter');
}

test('a request becomes a change of the film, is corrected while the agent works, and is taken back to the letter', async () => {
  const page = app.page();
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  // The text to compare with is taken only once the ids are in the file. Read earlier, it could
  // differ from the undone film by the ids alone.
  await expect.poll(readFilm).toContain('data-vna-id');
  const before = await readFilm();

  await say(page, 'title "Wrong" until corrected');
  // The second message has to arrive while the run is still going, so that it corrects the first;
  // sent after the end, it would be a new request.
  await expect.poll(() => card(page).getAttribute('data-state')).toBe('working');
  await say(page, 'title "Last boat"');
  await expect.poll(() => card(page).getAttribute('data-state')).toBe('done');
  expect(await readFilm()).toContain('>Last boat<');
  await expect.poll(() => card(page).innerText()).toContain('Now says “Last boat”');

  await page.locator('[data-run-undo=undo]').click();
  await page.locator('[data-run-undo=redo]').waitFor();
  expect(await readFilm()).toBe(before);
});

test('the agent’s question is answered in its card', async () => {
  const page = app.page();
  await say(page, 'ask');
  await page.getByRole('button', { name: /Cold/ }).click();
  await expect.poll(() => card(page).getAttribute('data-state')).toBe('done');
  expect(await readFilm()).toContain('>Cold<');
});

test('what could not be sent comes back before what was typed since, and outlives a reload', async () => {
  const page = app.page();
  await page.route('**/desktop-bridge/invoke', async (route) => {
    // The body is read byte for byte as latin1, so the name of the call can be found even if other
    // parts are not text. Other calls pass through. The run is held until "since" is on the page
    // and only then broken off, which fixes the order: "first" is sent, "since" is typed, the
    // sending fails.
    const isRun = route.request().postDataBuffer()?.toString('latin1').includes('"agent:run"');
    if (!isRun) return route.continue();
    await page.getByText('since').waitFor();
    return route.abort();
  });
  await say(page, 'first');
  await page.keyboard.type('since');
  await expect.poll(() => box(page).innerText()).toBe('first\nsince');
  await page.reload();
  await expect.poll(() => box(page).innerText()).toBe('first\nsince');
});

test('whoever writes edits words and never the film, wherever in the column they have pressed', async () => {
  const page = app.page();
  const clips = page.locator('[data-clip]');
  // A clip is selected on purpose: if Backspace or Delete reached the film instead of the message,
  // the count of clips taken here could drop.
  await clips.filter({ hasText: 'Every morning' }).click();
  const count = await clips.count();
  const composer = (await page.locator('[data-composer]').boundingBox())!;
  const middle = composer.x + composer.width / 2;
  await box(page).fill('');

  // Beside the buttons at its foot, then on the conversation above it.
  await page.mouse.click(middle, composer.y + composer.height - 14);
  await page.keyboard.type('bolderr');
  await page.mouse.click(middle, composer.y - 60);
  // Backspace turns "bolderr" into "bolder", the next keys add ", slow", and Delete at the end of
  // the text has nothing to remove. Both presses of the mouse have to leave the cursor at the end
  // for this result.
  await page.keyboard.press('Backspace');
  await page.keyboard.type(', slow');
  await page.keyboard.press('Delete');
  expect(await box(page).innerText()).toBe('bolder, slow');
  expect(await clips.count()).toBe(count);

  // With nothing written the film has its key again.
  await box(page).fill('');
  await page.mouse.click(middle, composer.y - 60);
  await page.keyboard.press('Space');
  await page.getByRole('button', { name: 'Pause', exact: true }).waitFor();
  // With the box empty, Space plays and pauses the film even when the box itself was pressed: the
  // button goes from Pause back to Play.
  await box(page).click();
  await page.keyboard.press('Space');
  await page.getByRole('button', { name: 'Play', exact: true }).waitFor();
});
