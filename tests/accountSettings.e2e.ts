/*
 * Checks the voices and the usage list in the settings of an account, with the services that
 * `openHouse` starts. Voices are made by calls on the page's `desktop` object with a sound built
 * here, and charges are posted straight to the house; the results are read from the page, the
 * house's ledger and the disk. Both tests share one app, and the second goes on from the settings
 * that the first has opened, so their order counts.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let app: AppInTab;
beforeAll(async () => {
  house = await openHouse();
  const services = { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada', VANTORA_TEST_KEYCHAIN: '1' };
  app = await openAppInTab({}, { env: services });
});
afterAll(async () => {
  await app.close();
  await house.close();
});

/** Two seconds of a tone, as a page would send what was read aloud. */
function recording(): number[] {
  // One channel of 16-bit samples: 8000 × 2 samples of 2 bytes make 32,000 bytes, and with the 44
  // of the header 32,044.
  const [rate, seconds] = [8000, 2];
  const sound = Buffer.alloc(44 + rate * seconds * 2);
  sound.write('RIFF');
  // This size counts what follows it, so 8 bytes less than the whole: 32,036.
  sound.writeUInt32LE(sound.length - 8, 4);
  sound.write('WAVEfmt ', 8);
  sound.writeUInt32LE(16, 16);
  sound.writeUInt16LE(1, 20);
  sound.writeUInt16LE(1, 22);
  sound.writeUInt32LE(rate, 24);
  sound.writeUInt32LE(rate * 2, 28);
  sound.writeUInt16LE(2, 32);
  sound.writeUInt16LE(16, 34);
  sound.write('data', 36);
  sound.writeUInt32LE(rate * seconds * 2, 40);
  // A wave takes 2π × 6, about 38 samples, which is some 212 Hz. The peak of 9000 stays well
  // within 16 bits, beyond which `writeInt16LE` would throw.
  for (let at = 0; at < rate * seconds; at += 1) sound.writeInt16LE(Math.round(9000 * Math.sin(at / 6)), 44 + at * 2);
  return [...sound];
}

/**
 * The call travels as text. JSON would turn a `Uint8Array` into an object with numbered keys, so
 * the bytes go as a plain list and become an array of bytes again in the page.
 */
const clone = (name: string, consent = true) =>
  app
    .page()
    .evaluate<unknown>(
      `desktop.voices.clone({ ...${JSON.stringify({ at: 'recording', name, consent })}, bytes: new Uint8Array(${JSON.stringify(recording())}) })`,
    );

test('a voice that was read aloud is paid once, stands among the person’s own, and its recording is gone', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'Voices', exact: true }).click();
  await page.getByText('No voices yet').waitFor();

  expect(await clone("Ada's voice", false)).toMatchObject({ at: 'refused' });
  expect(await clone('x'.repeat(65))).toMatchObject({ at: 'refused' });
  const made = await clone("Ada's voice");
  expect(made).toMatchObject({ at: 'ready', value: { name: "Ada's voice", status: 'ACTIVE' } });
  // A page that did not hear the answer sends it again.
  expect(await clone("Ada's voice")).toEqual(made);
  expect(await clone('unclear')).toMatchObject({ at: 'refused', message: expect.stringContaining('several people') });

  // Five calls were made above, yet the ledger must hold two entries.
  const charges = (await (await fetch(`${house.address}/dev/ledger`)).json()) as object[];
  expect(charges).toHaveLength(2);
  const left = await readdir(join(app.projects, '../data/own-voices'));
  expect(left.filter((name) => !name.startsWith('.'))).toEqual([]);

  // Leaving the section and coming back shows that the voice is listed on a new visit too.
  await page.getByRole('button', { name: 'General', exact: true }).click();
  await page.getByRole('button', { name: 'Voices', exact: true }).click();
  await page.getByText("Ada's voice", { exact: true }).waitFor();
});

test('of many charges the newest thousand are listed, and older ones by their day', async () => {
  const page = app.page();
  // Half an hour apart, 1,200 charges reach back 35,970 minutes, just under 25 days. All fit into
  // the 30 days chosen below, and 200 are more than the list will show.
  const charges = Array.from({ length: 1_200 }, (_, at) => ({ item: '/v3/images', usd: 0.02, minutesAgo: at * 30 }));
  await fetch(`${house.address}/dev/charges`, { method: 'POST', body: JSON.stringify({ charges }) });
  await page.getByRole('button', { name: 'Usage', exact: true }).click();
  await page.getByRole('radio', { name: '30 days' }).click();
  const more = page.getByRole('button', { name: 'Load more' });
  const end = page.getByText('Showing the newest 1,000 charges. Pick a day in the chart to see older ones.');
  // Goes on until the closing line stands in place of the button. The two may not show together,
  // as a wait that matches two elements fails.
  for (;;) {
    await more.or(end).waitFor();
    if (await end.isVisible()) break;
    await more.click();
  }
  // The list draws what is in sight.
  expect(await page.locator('[data-usage-charge]').count()).toBeLessThan(60);

  // The pattern wants a digit from 1 to 9 after the comma, so a day whose number starts with 0 is
  // passed over.
  await page
    .getByRole('group', { name: 'Credits by day' })
    .getByRole('button', { name: /, [1-9]/ })
    .first()
    .focus();
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: /^Show every day, not only/ }).waitFor();
  await page.locator('[data-usage-charge]').first().waitFor();
  expect(await end.isVisible()).toBe(false);
});
