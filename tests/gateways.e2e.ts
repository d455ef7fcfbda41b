import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { createWorkbench, openFilm } from '../bench/workbench.ts';
import { openHouse } from '../dev/service/house.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let bench: ReturnType<typeof createWorkbench>;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());
beforeEach(async () => {
  bench = createWorkbench();
  await bench.films(['Ferry']);
});
afterEach(() => bench.close());

const charges = async () => {
  const all = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string }[];
  return all.map(({ item }) => item);
};

/** What the card of a request says when its agent has ended. */
async function say(page: Page, words: string): Promise<string> {
  const cards = page.locator('[data-run-id]');
  const before = await cards.count();
  await page.getByRole('textbox', { name: 'Message' }).click();
  await page.keyboard.type(words);
  await page.keyboard.press('Enter');
  const card = cards.nth(before);
  await card.and(page.locator('[data-state=done], [data-state=failed]')).waitFor({ timeout: 90_000 });
  return card.innerText();
}

test('a script of an agent has a picture made in the person’s name, and nobody else’s key does', async () => {
  const { page } = await bench.openApp({
    env: { VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' },
  });
  await openFilm(page, 'Ferry');
  const ask = (key: string) =>
    `run \`curl -s -H "content-type: application/json" -H "x-api-key: ${key}" -d '{"prompt":"a gull"}' $ZENTRIK_API_BASE/v3/images\``;
  expect(await say(page, ask('test'))).toContain('unauthorized');
  expect(await charges()).toEqual([]);
  expect(await say(page, ask('$ZENTRIK_API_KEY'))).toContain('completed');
  expect(await charges()).toEqual(['/v3/images']);
});
