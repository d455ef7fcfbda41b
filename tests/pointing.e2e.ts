/*
 * Points at things in a film by pressing, drawing and dragging, and checks what the agent is told
 * about them. All tests share one app and one page and have to run in this order: the first opens
 * the film, and later ones go on with the page and the runs that earlier ones left. What the agent
 * was asked is read from its log, and what has changed in the film from the project's files on
 * disk.
 */
import { readStandInLog } from '@vantora/runs/standInLog.testkit.ts';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';
import { giveEditIds } from './handEdits.testkit.ts';

let app: AppInTab;
beforeAll(async () => {
  // The elements of Ferry get their edit ids before the app opens the project.
  app = await openAppInTab(
    { Ferry: 'launch', Talk: 'talk' },
    { prepare: (projects) => giveEditIds(join(projects, 'Ferry')) },
  );
});
afterAll(() => app.close());

/**
 * Each edit waiting in the composer has one button to remove it, so the number of buttons is the
 * number of edits.
 */
const rows = (page: Page) => page.locator('[data-composer] button[aria-label^="Remove "]');

async function openFilm(page: Page) {
  await page
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
  await page.getByText('The lighthouse').first().waitFor();
  // The page allows nothing that is evaluated in itself, as a wait for a function would be.
  await expect.poll(() => page.evaluate("document.querySelector('vantora-player')?.painted")).toBeTruthy();
}

/**
 * Turns shares of the picture into page coordinates: with a box that starts at 100 and is 800
 * wide, 0.25 becomes 300. The box is measured once, so it has to be asked for again after a reload
 * or a change of layout.
 */
async function pictureOf(page: Page) {
  const box = (await page.locator('[data-film-box]').boundingBox())!;
  return (x: number, y: number) => [box.x + box.width * x, box.y + box.height * y] as const;
}

test('a press and a drawing, with two words each, outlive all that can happen and reach the agent as one request', async () => {
  const page = app.page();
  await openFilm(page);
  await page.locator('[data-scrubber-seek]').click({ position: { x: 100, y: 9 } });
  const at = await pictureOf(page);

  await page.keyboard.press('c');
  await page.mouse.click(...at(0.2, 0.22));
  await page.locator('[data-comment-box]').getByText('First boat').waitFor();
  // The log takes the comment, and the page is gone before it hears of that.
  let isPosted = false;
  // The request is sent on, but its answer is never given to the page, which goes on waiting.
  // Latin-1 gives every byte a character, so the name can be found even if the body is not plain
  // text.
  await page.route('**/desktop-bridge/invoke', async (route) => {
    if (!route.request().postDataBuffer()?.toString('latin1').includes('"comments:post"')) return route.continue();
    await route.fetch();
    isPosted = true;
  });
  // Without the focus in the field the letters would reach the page as keys, and single letters
  // choose tools there.
  await page.locator('[data-comment-box] :focus').waitFor();
  await page.keyboard.type('a little smaller');
  await page.keyboard.press('Enter');

  await page.keyboard.press('d');
  await page.mouse.move(...at(0.9, 0.6));
  await page.mouse.down();
  // Goes round in 24 steps of 15 degrees. The circle begins and ends at 0.75 + 0.15 = 0.9, where
  // the button was pressed, so it closes.
  for (let step = 0; step <= 24; step++) {
    const angle = (step / 24) * 2 * Math.PI;
    await page.mouse.move(...at(0.75 + 0.15 * Math.cos(angle), 0.6 + 0.15 * Math.sin(angle)));
  }
  await page.mouse.up();
  await page.locator('[data-comment-box] :focus').waitFor();
  await page.keyboard.type('further left');

  // Half written, in another film, and after a reload.
  await expect.poll(() => isPosted).toBe(true);
  await page.getByRole('button', { name: 'Home' }).click();
  // One handler has left its request unanswered, and errors from it must not fail the test.
  await page.unrouteAll({ behavior: 'ignoreErrors' });
  await page.reload();
  await openFilm(page);
  const field = page.getByRole('textbox', { name: 'Comment' });
  await expect.poll(() => field.innerText()).toBe('further left');
  await field.press('Enter');
  // Two, not one or three: the comment whose answer was lost is there once, beside the drawing.
  await expect.poll(() => rows(page).count()).toBe(2);

  // The first attempt to send is broken off on its way. The app has to say so and keep both edits
  // for the second attempt.
  await page.route('**/desktop-bridge/invoke', (route) => {
    const isRun = route.request().postDataBuffer()?.toString('latin1').includes('"agent:run"');
    return isRun ? route.abort() : route.continue();
  });
  await page.getByRole('button', { name: 'Send 2 edits' }).click();
  await page.locator('[data-notice]').first().waitFor();
  await expect.poll(() => rows(page).count()).toBe(2);
  // From here requests to start a run get through again.
  await page.unroute('**/desktop-bridge/invoke');
  await page.getByRole('button', { name: 'Send 2 edits' }).click();
  await expect.poll(() => page.locator('[data-run-id]').last().getAttribute('data-state')).toBe('done');

  const { prompt } = (await readStandInLog(app.agentLog)).find((asked) => asked.prompt)!;
  expect(prompt).toMatch(/^1\. a little smaller\n2\. further left\n/);
  expect(prompt).toMatch(/\d\. "First boat"; at 2\.\d+s in the video; on the still .*; a pin at .*picked the element/);
  // On a picture 1920 wide the circle reaches from 0.6 × 1920 = 1152 to 0.9 × 1920 = 1728, which
  // the pattern allows for. The name of the still is caught for the look at its pixels below.
  const [, still] = /\d\. .*on the still "([^"]+)"; a circle drawn around the area x 1\d{3}-17\d\d/.exec(prompt)!;
  // Counts what the log of comments holds after the reload and both attempts to send. Neither may
  // have added an entry twice.
  const threads = await page.evaluate(
    `desktop.projects.list().then(async (all) => (await desktop.comments.list(all.find(({ path }) => path.endsWith('Ferry')).path)).threads.length)`,
  );
  expect(threads).toBe(2);
  // The drawing is on the still: its right end is green, the sky beside it is not.
  const { data, info } = await sharp(join(app.projects, 'Ferry', still!))
    .raw()
    .toBuffer({ resolveWithObject: true });
  // Finds the pixel in the flat buffer and returns how far green exceeds red. In a picture of 10
  // by 10 with three channels, (0.9, 0.6) is column 9 in row 6 and begins at (6 × 10 + 9) × 3 =
  // 207.
  const greenAt = (x: number, y: number) => {
    const place = (Math.round(y * info.height) * info.width + Math.round(x * info.width)) * info.channels;
    return data[place + 1]! - data[place]!;
  };
  expect(greenAt(0.9, 0.6)).toBeGreaterThan(60);
  expect(greenAt(0.95, 0.6)).toBeLessThan(30);
  await expect.poll(() => page.locator('[data-mark-place=bar]').count()).toBeGreaterThan(0);
});

test('a comment that a page has forgotten is staged again by its number, and leaves behind a pick and before the words', async () => {
  const page = app.page();
  await page.locator('[data-stage-tool=comment]').press('Enter');
  await page.getByRole('textbox', { name: 'Comment' }).pressSequentially('hold this longer');
  await page.keyboard.press('Enter');
  const comment = page.getByRole('button', { name: /^Remove #\d+ .*hold this longer/ });
  // The number is not fixed, as it depends on the comments made before, so it is read from the row
  // and expected again in the request.
  const [number] = /#\d+/.exec((await comment.getAttribute('aria-label'))!)!;

  // All that the next page knows of the draft is a remix that waits for a photo.
  const words = 'with \u{E000}{"t":"slot","key":"person","label":"Person","kind":"image"}\u{E001}';
  // Runs before the page's own scripts on each load from now on and overwrites every stored draft
  // with the words alone. If the comment comes back, it cannot come from the draft. The inner
  // stringify makes the stored value, the outer one a string literal for the script.
  await page.addInitScript(`if (window === top) for (const key of Object.keys(localStorage).filter((key) => key.startsWith('vna-chat-draft')))
    localStorage.setItem(key, ${JSON.stringify(JSON.stringify({ words }))})`);
  await page.reload();
  await comment.waitFor();
  // A real PNG, spread into numbers so that it can be written into the script below.
  const bytes = [
    ...(await sharp({ create: { width: 8, height: 8, channels: 3, background: 'teal' } })
      .png()
      .toBuffer()),
  ];
  // A DataTransfer has to be made inside the page that receives it. The value of the block is its
  // last expression, and the handle refers to that.
  const dataTransfer = await page.evaluateHandle(`{
    const data = new DataTransfer();
    data.items.add(new File([new Uint8Array([${bytes.join()}])], 'mara.png'));
    data;
  }`);
  await page.locator('[data-pill-key="slot:person"]').dispatchEvent('drop', { dataTransfer });
  await page.getByRole('listitem', { name: 'File 1: mara.png' }).waitFor();
  await page.getByText('The lighthouse').first().click();
  await page.getByRole('button', { name: 'Send 2 edits' }).click();

  // The pick was made last but comes first, then the comment, then the words with the slot filled
  // by the file. The raw string is needed because the log holds a line break as a backslash and an
  // n.
  await expect
    .poll(() => readFile(app.agentLog, 'utf8'))
    .toContain(
      String.raw`1. The lighthouse\n2. hold this longer (comment ${number})\n\nwith [person: use the person, character or avatar in mara.png]`,
    );
});

test('a press at the same spot goes on to what lies below; of several things one asks beside them, and steers the agent from there', async () => {
  const page = app.page();
  // The run that the test before has started must end first, or the run looked for below could be
  // mistaken for it.
  await expect.poll(() => page.locator('[data-run-id]').last().getAttribute('data-state')).toBe('done');
  await page.locator('[data-scrubber-seek]').click({ position: { x: 100, y: 9 } });
  const at = await pictureOf(page);
  // Two things lie at this spot. The third press comes round to the upper one again, so the first
  // thing is chosen when Shift goes down.
  for (const name of ['First boat', 'Harbour picture', 'First boat']) {
    await page.mouse.click(...at(0.2, 0.22));
    await page.getByRole('toolbar', { name: `${name} tools` }).waitFor();
  }
  // With Shift a press adds a thing or takes it out, also the one that was chosen first.
  await page.keyboard.down('Shift');
  // Each pair is the height of a press and the number of things marked afterwards. A thing that is
  // left alone is not marked as one of several, so the count goes from 2 to 0. The last presses
  // take out the lower thing and add it again, which leaves the headline first, the order that the
  // request names them in.
  for (const [height, together] of [
    [0.41, 2],
    [0.22, 0],
    [0.22, 2],
    [0.41, 0],
    [0.41, 2],
  ] as const) {
    await page.mouse.click(...at(0.2, height));
    await expect.poll(() => page.locator('[data-stage-other]').count()).toBe(together);
  }
  // Has to come before the typing, as a held Shift would alter the keys.
  await page.keyboard.up('Shift');

  const field = page.locator('[data-edit-prompt] :focus');
  await page.keyboard.press('e');
  await field.waitFor();
  await page.keyboard.type('until corrected');
  await page.keyboard.press('Enter');
  // The instruction to steer needs a run that is still working, so the test waits for the mark
  // before it opens the field again.
  await page.locator('[data-run-mark][data-state=working]').waitFor();
  await page.locator('[data-edit-prompt]').waitFor({ state: 'detached' });
  await page.keyboard.press('e');
  await page.getByRole('button', { name: 'Steer', exact: true }).click();
  await page.getByRole('textbox', { name: 'Instruction for this run' }).fill('blue');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => readFile(join(app.projects, 'Ferry', 'index.html'), 'utf8'))
    .toContain(`<h1 style="color: blue" id="first-boat"`);
  // The log holds the request as JSON, hence the backslashes before the quotes.
  expect(await readFile(app.agentLog, 'utf8')).toContain(
    String.raw`The person picked these elements: \"#first-boat\" (\"First boat\"), \"#every-morning\"`,
  );
});

test('what is drawn over the timeline and on the storyboard, and said of a row, goes with the next request', async () => {
  const page = app.page();
  const clip = (name: string) => page.locator('[data-clip]', { hasText: name }).first();
  // Draws a closed ring a little inside the given box: one that starts at 0 and is 200 wide gets a
  // ring from 5 to 195. On a surface for drawing the pointer therefore never leaves it, and to go
  // round a clip the box has to be made larger first.
  async function ring({ height, width, x, y }: { height: number; width: number; x: number; y: number }) {
    const at = (turn: number) => {
      const angle = turn * 2 * Math.PI;
      return [x + (width / 2) * (1 + 0.95 * Math.cos(angle)), y + (height / 2) * (1 + 0.95 * Math.sin(angle))] as const;
    };
    await page.mouse.move(...at(0));
    await page.mouse.down();
    for (let step = 1; step <= 24; step++) await page.mouse.move(...at(step / 24));
    await page.mouse.up();
  }
  const field = (name: string) => page.getByRole('textbox', { name });

  await page.locator('[data-stage-tool=comment]').click();
  const title = (await clip('Always a light on').boundingBox())!;
  await page.mouse.click(title.x + title.width / 2, title.y + title.height / 2);
  await field('Comment').pressSequentially('later');
  await page.keyboard.press('Enter');
  await page.locator('[data-mark-place=track]').waitFor();

  // A stretch can be drawn longer on the ruler before anything is said of it.
  const ruler = page.locator('[data-timeline-lanes]').first();
  const { x: left, y: top } = (await ruler.boundingBox())!;
  // Drags along the ruler, 10 pixels below its upper edge. The intermediate steps make it a drag
  // with several moves instead of a jump.
  async function pull(from: number, by: number) {
    await page.mouse.move(from, top + 10);
    await page.mouse.down();
    await page.mouse.move(from + by, top + 10, { steps: 4 });
    await page.mouse.up();
  }
  await pull(left + 300, 120);
  const about = page.locator('[data-comment-box] .figures').first();
  // The text reads as a start and an end with "to" between them. After the pull the end has to
  // differ and the start has to be the same.
  const [start, end] = (await about.innerText()).split(' to ');
  await pull((await ruler.locator('[data-stretch-end=end]').boundingBox())!.x + 5, 90);
  await expect.poll(() => about.innerText()).not.toContain(end);
  expect(await about.innerText()).toMatch(start!);
  await page.keyboard.press('Escape');

  await page.locator('[data-stage-tool=draw]').click();
  const { height, width, x, y } = (await clip('See you on deck').boundingBox())!;
  // Six pixels more on each side carry the ring beyond the edges of the clip.
  await ring({ x: x - 6, y: y - 6, width: width + 12, height: height + 12 });
  await field('Note for See you on deck').pressSequentially('shorter');
  await page.keyboard.press('Enter');

  const board = `<div data-composition-id="board" data-width="1920" data-height="1080" data-start="0" data-duration="2">
    <h1 data-start="0" data-duration="1" data-track-index="0" data-label="1 The queue">40 minutes</h1>
    <h1 data-start="1" data-duration="1" data-track-index="0" data-label="2 The gate">or none</h1></div>`;
  await mkdir(join(app.projects, 'Ferry/boards'), { recursive: true });
  // The storyboard is written while the app is open, so the app has to notice the new file before
  // the card for its second frame can be pressed.
  await writeFile(join(app.projects, 'Ferry/boards/storyboard.html'), board);
  await page.locator('[data-board-card="2"]').click();
  await ring((await page.locator('[data-frame-draw-surface]').boundingBox())!);
  await field('Drawing').pressSequentially('warmer');
  await page.keyboard.press('Enter');
  // Its picture is made first.
  await page.getByRole('button', { name: 'Remove Frame 2: The gate warmer' }).waitFor();
  await page.getByRole('button', { name: /^Send \d edits$/ }).click();
  // The dot does not match a line break, so all three have to stand in one line of the log, in the
  // order in which they were made.
  await expect
    .poll(() => readFile(app.agentLog, 'utf8'))
    .toMatch(/\d\. later.*\d\. See you on deck: shorter.*\d\. Frame 2: The gate: warmer.*a circle drawn around/);
});

test('the head of the chat folds into 200 pixels', async () => {
  const head = app.page().locator('[data-agent-header]');
  // This replaces the whole style of the row. The difference is 0 only when nothing sticks out of
  // it, and it is asked for repeatedly because folding may take a moment.
  await head.evaluate((row) => row.setAttribute('style', 'width: 200px'));
  await expect.poll(() => head.evaluate((row) => row.scrollWidth - row.clientWidth)).toBe(0);
});
