/*
 * Takes a film through its life on a share page: shared, invited to, commented on from a desktop
 * and a phone, moved to another workspace, and noted on its storyboard. The app and the house
 * service live through the whole file, and the tests build on each other: the first makes the
 * share page, and the later ones ask the house for its token. Reviewers come in through browser
 * contexts of their own, or as a bare request to the house.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let house: Awaited<ReturnType<typeof openHouse>>;
beforeAll(async () => {
  house = await openHouse();
  app = await openAppInTab(
    { Ferry: 'frames' },
    { env: { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_KEYCHAIN: '1' } },
  );
  // The first test reads the copied link back from the clipboard, which the browser would
  // otherwise refuse or ask about.
  await app.page().context().grantPermissions(['clipboard-read', 'clipboard-write']);
});
afterAll(async () => {
  await app?.close();
  await house?.close();
});

/**
 * Speaks to the house directly, past the app. It is used to give the house an order about a coming
 * request and to post a note as a reviewer.
 */
const tell = (path: string, body: object) =>
  fetch(house.address + path, { method: 'POST', body: JSON.stringify(body) });
/**
 * The list as the house holds it, so the checks do not rest on what the app shows. Each call asks
 * again, because tokens change when a page moves.
 */
const reviews = async () => (await fetch(`${house.address}/dev/reviews`)).json();
const panel = (page: Page) => page.getByRole('dialog', { name: /^Share “/ });

test('the first share signs in, renders the film, puts it on its page and copies the link', async () => {
  const page = app.page();
  await page.getByRole('main').getByRole('listitem').first().getByRole('button').first().click();
  await page.getByRole('button', { name: 'Share', exact: true }).click();
  // The wait is set up before the click and awaited after it; begun later, it could miss a tab
  // that opens at once.
  const opened = page.context().waitForEvent('page');
  await page
    .getByRole('dialog', { name: 'Sign in to share your film' })
    .getByRole('button', { name: 'Sign in' })
    .click();
  const site = await opened;
  await site.getByRole('button', { name: /Ada Holm/ }).click();
  await site.getByRole('heading', { name: "You're connected" }).waitFor();
  await site.close();

  await panel(page)
    .getByRole('button', { name: /create public review link/ })
    .click();
  await panel(page).getByRole('button', { name: 'Link copied!' }).waitFor();
  // The token is the last part of the link: one that ends in /r/abc gives abc. The match also
  // fixes the lengths of both lists, so there must be exactly one review with one version.
  const link = await page.evaluate(() => navigator.clipboard.readText());
  expect(await reviews()).toMatchObject([{ token: link.split('/').at(-1), versions: [{ status: 'ready' }] }]);
});

test('an invitation whose answer is lost is sent again as the same one, and those after it follow', async () => {
  const page = app.page();
  const people = panel(page).getByRole('region', { name: 'People' });
  await people.getByRole('button', { name: 'Invite by email' }).click();
  // No field is named here. The keys go to whatever has the focus, so the click before must have
  // left it in the address field.
  await page.keyboard.type('jon@example.com, mia@example.com ');
  const [{ project_id }] = await reviews();
  // The order has to be in place before Invite is pressed, as it concerns that request. What
  // follows from it is the Try again button.
  await tell('/dev/orders', {
    path: `/v1/vantora/review-projects/${project_id}/access-grants`,
    method: 'POST',
    how: 'drop',
  });
  await people.getByRole('button', { name: 'Invite', exact: true }).click();
  await people.getByRole('button', { name: 'Try again' }).click();
  await people.getByRole('button', { name: 'Invite by email' }).waitFor();
  // Two grants, each at revision 1. Had the repeated request been taken for a new one, there would
  // be a third grant or a higher revision.
  expect((await reviews())[0].grants).toMatchObject([
    { email: 'jon@example.com', revision: 1 },
    { email: 'mia@example.com', revision: 1 },
  ]);
});

test('what a reviewer draws on the page stands beside the film, and goes into the next request or away', async () => {
  const page = app.page();
  const [{ token }] = await reviews();
  // A separate context shares no cookies or storage with the app's page, so the reviewer arrives
  // as a stranger and not as the person signed in there.
  const guest = await page
    .context()
    .browser()!
    .newContext({ viewport: { width: 1280, height: 800 } });
  const reviewer = await guest.newPage();
  reviewer.setDefaultTimeout(90_000);
  await reviewer.goto(`${house.address}/r/${token}`);
  await reviewer.getByLabel('Your name').fill('Jon Aas');
  await reviewer.keyboard.press('Enter');
  const picture = (await reviewer.locator('[data-picture] video').boundingBox())!;
  // Turns shares of the picture into points of the window. For a picture that starts at 100 and is
  // 800 wide, a share of 0.5 gives 100 + 400 = 500.
  const at = (x: number, y: number) => [picture.x + picture.width * x, picture.y + picture.height * y] as const;
  // Each round ends when its note stands in the list, so the second note is begun after the first
  // has arrived. That order is what the card relies on further down.
  for (const words of ['Bigger, please', 'And slower']) {
    await reviewer.mouse.click(...at(0.5, 0.4));
    await reviewer.getByRole('button', { name: 'Draw on the picture' }).click();
    await reviewer.mouse.move(...at(0.3, 0.3));
    await reviewer.mouse.down();
    await reviewer.mouse.move(...at(0.6, 0.5), { steps: 5 });
    await reviewer.mouse.up();
    await reviewer.getByRole('textbox', { name: /^Say something at/ }).fill(words);
    await reviewer.keyboard.press('Enter');
    await reviewer.getByRole('listitem').filter({ hasText: words }).waitFor();
  }

  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: /Comments\s*2 waiting/ }).click();
  const note = (words: string) => page.getByRole('listitem').filter({ hasText: words });
  // Both began at one spot: they share a pin, and a card leads to the next.
  await page.locator('[data-reviewer-marks] [data-reviewer-mark]').click();
  // The name holds the reviewer and not the note, so the same locator still fits after the card
  // has gone on to the next note.
  const card = page.getByRole('dialog', { name: "Jon Aas's note" });
  await card.getByText('Bigger, please').waitFor();
  await card.getByRole('button', { name: 'Next note' }).click();
  await card.getByText('And slower').waitFor();
  // Dismissing is taken back first, and the return of Add to edits shows that the note is open
  // again. It is dismissed for good at the end of the test.
  await card.getByRole('button', { name: 'Dismiss' }).click();
  await card.getByRole('button', { name: 'Undo' }).click();
  await card.getByRole('button', { name: 'Add to edits' }).waitFor();
  await card.getByRole('button', { name: 'Close' }).click();
  await note('Bigger').getByRole('button', { name: 'Add to edits' }).click();
  await note('Bigger').getByText('In your edits').waitFor();
  await note('slower').getByRole('button', { name: 'Reply' }).click();
  await page.keyboard.type('Yes');
  await page.keyboard.press('Enter');
  // The reviewer's page has stayed open and is not reloaded, so the answer has to reach it by
  // itself, under the name of the person who signed in.
  await reviewer.getByRole('listitem').filter({ hasText: 'Ada Holm Yes' }).waitFor();
  await note('slower').getByRole('button', { name: 'Dismiss' }).click();
  await reviewer.getByRole('listitem').filter({ hasText: 'And slower' }).getByText('Done').waitFor();
  await guest.close();
});

test('on a phone a reviewer writes at a moment of the film, by keys alone and without an account', async () => {
  const [{ token }] = await reviews();
  const phone = await app
    .page()
    .context()
    .browser()!
    .newContext({ viewport: { width: 390, height: 844 } });
  const reviewer = await phone.newPage();
  reviewer.setDefaultTimeout(90_000);
  await reviewer.goto(`${house.address}/r/${token}`);
  await reviewer.getByLabel('Your name').fill('Mia Berg');
  await reviewer.keyboard.press('Enter');
  // The field must be gone before any key is pressed, or the n meant as a command would be typed
  // into the name.
  await reviewer.getByLabel('Your name').waitFor({ state: 'hidden' });
  // One press takes the film from its start to 0:05, the moment that the text box and the finished
  // note then name.
  await reviewer.keyboard.press('ArrowRight');
  await reviewer.keyboard.press('n');
  await reviewer.getByRole('textbox', { name: 'Say something at 0:05' }).waitFor();
  await reviewer.keyboard.type('Louder here');
  await reviewer.keyboard.press('Enter');
  await reviewer.getByRole('listitem').filter({ hasText: 'Louder here' }).getByText('0:05').waitFor();
  // The scroll width grows past the window's 390 as soon as anything sticks out at the side, so
  // equality means that the page does not scroll sideways.
  expect(await reviewer.evaluate(() => document.documentElement.scrollWidth)).toBe(390);
  await phone.close();
});

test('a share page that moves to another workspace has a new link, at which the film can be watched', async () => {
  const page = app.page();
  await page.keyboard.press('Escape');
  await page
    .getByRole('button', { name: /^Share/ })
    .first()
    .click();
  await panel(page).getByRole('button', { name: 'More sharing options' }).click();
  await page.getByRole('menuitem', { name: 'Move to another workspace…' }).click();
  // The old token is read before the move is confirmed, since the new page is recognised by having
  // a different one.
  const [{ token }] = await reviews();
  await panel(page)
    .getByRole('button', { name: /^Move to / })
    .click();
  await panel(page).getByRole('group', { name: 'Move to another workspace' }).waitFor({ state: 'hidden' });
  // Until the new page exists, find gives undefined, which does not match, and the poll asks
  // again. It ends when the version there is ready too.
  await expect
    .poll(async () => (await reviews()).find((review: { token: string }) => review.token !== token))
    .toMatchObject({ versions: [{ status: 'ready' }] });
});

test('what a reviewer draws on a picture of the storyboard lies on that picture', async () => {
  // The share page has moved meanwhile.
  const { token, versions } = (await reviews()).at(-1);
  // Two frames of length 1 in a row: The queue starts at 0, The gate at 1. Counted from 1, The
  // gate is frame 2, the one the note is aimed at.
  const board = ['The queue', 'The gate'].map(
    (name, at) => `<h1 data-start="${at}" data-duration="1" data-track-index="0" data-label="${name}">${name}</h1>`,
  );
  await mkdir(join(app.projects, 'Ferry/boards'), { recursive: true });
  await writeFile(
    join(app.projects, 'Ferry/boards/storyboard.html'),
    `<div data-composition-id="board" data-width="1920" data-height="1080" data-start="0">${board.join('')}</div>`,
  );
  const drawn = [
    [400, 300],
    [900, 500],
  ];
  const anchor = { kind: 'region', points: drawn };
  const note = { name: 'Mia Berg', parentId: null, versionId: versions[0].version_id, body: 'Open it', anchor };
  // The note is posted without a reviewer's page being open. The app has to learn of it from the
  // house and place it on the right card.
  await tell(`/v1/vantora/reviews/${token}/page`, { ...note, operationId: 'on-board', boardTarget: { frame: 2 } });
  const page = app.page();
  await page.keyboard.press('Escape');
  await page.locator('[data-board-card="2"]').click();
  await page.locator('[data-board-reviewer-marks="2"] [data-reviewer-mark]').click();
  await page.getByRole('dialog', { name: "Mia Berg's note" }).getByText('Open it').waitFor();
  await page.getByRole('button', { name: 'Previous frame' }).click();
  // The layer of frame 1 is awaited before strokes are counted; otherwise the count could be taken
  // before the change of frame. Being attached is enough, because a layer with no strokes may have
  // nothing visible.
  await page.locator('[data-board-reviewer-marks="1"]').waitFor({ state: 'attached' });
  expect(await page.locator('[data-board-reviewer-marks] [data-reviewer-stroke]').count()).toBe(0);
  await page.getByRole('tab', { name: 'Film', exact: true }).click();
});
