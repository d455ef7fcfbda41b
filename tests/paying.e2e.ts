/*
 * Checks who is charged for a made picture, and how much, by comparing what the app shows with the
 * ledger of a local service. In one test the plan is empty and a key pays; in the other an agent's
 * two orders add up in its chat. The service and its ledger outlive each test, while the workbench
 * is made anew.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createWorkbench, openFilm } from '../bench/workbench.ts';
import { openHouse } from '../dev/service/house.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let bench: ReturnType<typeof createWorkbench>;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());
beforeEach(() => void (bench = createWorkbench()));
afterEach(() => bench.close());

const ownKey = 'zk_ada_0000000000000001';
const charges = async () => {
  const all = (await (await fetch(`${house.address}/dev/ledger`)).json()) as {
    accountId: string;
    item: string;
    usd: number;
  }[];
  // Other entries are left out and the rest cut down to account and price, so that a whole list
  // can be compared exactly.
  return all.filter(({ item }) => item === '/v3/images').map(({ accountId, usd }) => ({ accountId, usd }));
};
const words = (page: Page) => page.getByRole('textbox', { name: 'What it shall be' });

test('what a used-up plan does not pay, a key of one’s own does: at the price that was shown, and once', async () => {
  await fetch(`${house.address}/dev/purses`, {
    method: 'POST',
    body: JSON.stringify({ plans: { ada: { credits: 0 } } }),
  });
  await bench.films(['Ferry']);
  const env = { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada', VANTORA_TEST_KEYCHAIN: '1' };
  const { page } = await bench.openApp({ env });
  await openFilm(page, 'Ferry');
  await page.getByRole('button', { name: 'Make', exact: true }).click();
  await words(page).fill('A picture of gulls');
  await page.getByText('usage is used up').waitFor();
  expect(await page.locator('[data-generate-make]').isDisabled()).toBe(true);

  await page.getByRole('button', { name: 'Add key' }).click();
  await page.locator('input[type=password]').fill(ownKey);
  await page.keyboard.press('Enter');
  // The person goes on where they were.
  await vi.waitFor(
    async () => expect(await words(page).evaluate((field) => field === document.activeElement)).toBe(true),
    {
      timeout: 30_000,
    },
  );
  // Enter goes to whatever has the focus, so focus and price are both awaited first; ordering
  // earlier would not show that the price seen is the price charged.
  await page.locator('[data-make-price]', { hasText: '$0.03' }).waitFor();
  await page.keyboard.press('Enter');
  await page.getByRole('region', { name: 'Media' }).getByText('Zentrik image').first().waitFor();
  expect(await charges()).toEqual([{ accountId: `key:${ownKey}`, usd: 0.03 }]);
});

test('what an agent buys is told in its thread, and adds up in its chat', async () => {
  // Clears the charge of the test before; otherwise the count at the end would be 3 instead of 2.
  await fetch(`${house.address}/dev/reset`, { method: 'POST' });
  await bench.films(['Ferry']);
  const env = { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' };
  const { page } = await bench.openApp({ env });
  await openFilm(page, 'Ferry');
  // Each picture costs 30 credits, and the button tells the chat's sum: 30 after the first, 60
  // after the second.
  for (const used of [30, 60]) {
    await page.getByRole('textbox', { name: 'Message' }).click();
    await page.keyboard.type('call image.generate {"prompt":"Gulls at dawn"}');
    await page.keyboard.press('Enter');
    await page.getByRole('button', { name: `This chat used ${used} credits` }).click({ timeout: 90_000 });
    await page.locator('[data-credits-receipt]').last().getByText('Gulls at dawn').waitFor();
  }
  expect(await charges()).toHaveLength(2);
});
