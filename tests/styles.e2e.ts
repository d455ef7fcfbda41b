/*
 * Checks in the running app that styles and brand kits change just as the person agrees to. The
 * tests share one app and build on each other: the first leaves a single style named Quiet, the
 * second applies it to Ferry, and the third writes in the chat that the second left open. Model
 * traffic is steered through orders to the local house, while results are read both from the page
 * and from the files on disk.
 */
import { appendJsonLines } from '@vantora/system/files/jsonFile.ts';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab;
beforeAll(async () => {
  house = await openHouse();
  app = await openAppInTab(
    { Frames: 'frames', Ferry: 'launch' },
    {
      env: { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada', VANTORA_TEST_KEYCHAIN: '1' },
      // Gives Frames a finished agent run with a session id before the app opens, so the film has
      // a past run in its log from the start.
      async prepare(projects) {
        const job = { id: 'made', engine: 'quor', sessionId: 'session-of-the-film', startedAt: 1, status: 'done' };
        const told = { projectPath: join(projects, 'Frames'), instruction: 'Make it calm', log: [], message: 'Done.' };
        await appendJsonLines(join(projects, 'Frames/.vantora/agent-runs.jsonl'), [{ ...job, ...told }]);
      },
    },
  );
});
afterAll(async () => {
  await app?.close();
  await house?.close();
});

/**
 * Tells the house how to treat coming requests on a path, so a test can slow down or change an
 * answer without touching the app.
 */
const order = (wish: object) => fetch(`${house.address}/dev/orders`, { method: 'POST', body: JSON.stringify(wish) });

async function openStyles() {
  const page = app.page();
  const row = page.locator('[data-session-row]', { hasText: 'Numbered frames' }).first();
  await row.hover();
  await page
    .getByRole('button', { name: /^Actions for Numbered/ })
    .first()
    .click();
  await page.getByRole('menuitem', { name: 'Save style' }).click();
  return page.getByRole('dialog', { name: 'Save style' });
}

test('a film’s style is saved, or not, and is there after a restart to be named anew and replaced', async () => {
  let dialog = await openStyles();
  // The first request is held for 2 seconds, which keeps the progress text on the page long enough
  // to see it and press Cancel. With `times: 1` the later saves are not slowed.
  await order({ path: '/v1/messages', how: 'delay', seconds: 2, times: 1 });
  await dialog.getByLabel('Name of the style').fill('Calm');
  await dialog.getByRole('button', { name: 'Save', exact: true }).click();
  await dialog.getByText('Looking through the film').waitFor();
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await dialog.getByRole('button', { name: 'Save', exact: true }).waitFor();
  // Cancelling must lead back to the plain form: neither a saved style nor an error may be told.
  expect(await dialog.innerText()).not.toMatch(/Saved|fail/);

  await dialog.getByRole('button', { name: 'Save', exact: true }).click();
  await dialog.getByText('Saved Calm.').waitFor();
  await app.restart();
  // The dialog is opened and located afresh, since the restart ended the page that the old locator
  // belonged to.
  dialog = await openStyles();
  await dialog.getByLabel('Name of Calm').fill('Quiet');
  await app.page().keyboard.press('Enter');
  // Calm has just become Quiet, so saving under that name now collides and the app has to ask
  // before it replaces.
  await dialog.getByLabel('Name of the style').fill('Quiet');
  await dialog.getByRole('button', { name: 'Save', exact: true }).click();
  await dialog.getByText('Quiet already exists.').waitFor();
  await dialog.getByRole('button', { name: 'Replace' }).click();
  await dialog.getByText('Saved Quiet.').waitFor();
  // One entry is left after two saves and a rename: Calm was renamed in place, and Replace wrote
  // over it instead of adding a second.
  expect(await readdir(join(app.projects, '../data/styles'))).toHaveLength(1);
  await dialog.getByRole('button', { name: 'Close' }).click();
});

test('an agent gives another film the style once the person agrees, and its words stay', async () => {
  const page = app.page();
  const film = () => readFile(join(app.projects, 'Ferry/index.html'), 'utf8');
  const before = await film();
  await page.locator('[data-session-row]', { hasText: 'First boat' }).first().click();
  await page.getByRole('textbox', { name: 'Message' }).click();
  await page.keyboard.type('carelessly restyle "Quiet"');
  await page.keyboard.press('Enter');
  await page.getByText('Restyle with Quiet?').waitFor();
  // While the question is still open, the film on disk must be the same to the letter.
  expect(await film()).toBe(before);
  await page.getByText('Colors: The style’s own first', { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect.poll(film).toContain('!important');
  // It is sent back for the words that it has lost.
  const [heading = ''] = /<h1[^>]*>[^<]+</.exec(before)!;
  // `heading` runs from the opening `h1` tag to the next `<`, taken from the film before the
  // restyle. It is polled because the first restyled version may lack these words until the agent
  // has put them back.
  await expect.poll(film).toContain(heading);
});

test('an agent changes a brand kit once the person agrees, and the page shows it', async () => {
  const page = app.page();
  const ops = [
    { type: 'rename', kitId: 'kit-holm', name: 'Holm Boats' },
    { type: 'set_rules', kitId: 'kit-holm', rules: ['Boats have names'] },
  ];
  await page.getByRole('textbox', { name: 'Message' }).click();
  // `insertText` enters the long JSON in one go, where `type` would send it key by key.
  await page.keyboard.insertText(`call brand_kit_ops ${JSON.stringify({ ops })}`);
  await page.keyboard.press('Enter');
  // The question counts both operations and names the kit as it was before the rename; the new
  // name stands only in the list of changes.
  await page.getByText('Make 2 changes to Holm Ferries?').waitFor();
  await page.getByText('Rename to Holm Boats', { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Change', exact: true }).click();
  await page
    .getByRole('button', { name: /Holm Boats/ })
    .first()
    .waitFor();
});
