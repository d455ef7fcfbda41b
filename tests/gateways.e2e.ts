/*
 * Checks what is charged to an account when scripts, an agent or a cloud render use the services
 * that a local house plays. The house and its ledger last for the whole file, so the second test
 * resets them before it counts, while each test gets a new workbench with both films. The app runs
 * as a process of its own, which lets a test kill it and start another on the same workbench.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createWorkbench, openFilm } from '../bench/workbench.ts';
import { openHouse } from '../dev/service/house.ts';

let house: Awaited<ReturnType<typeof openHouse>>;
let bench: ReturnType<typeof createWorkbench>;
beforeAll(async () => void (house = await openHouse()));
afterAll(() => house.close());
beforeEach(async () => {
  bench = createWorkbench();
  await bench.films(['Ferry']);
  await bench.films(['Frames'], 'frames');
});
afterEach(() => bench.close());

/**
 * Tries again for as long as the check throws, so a check has to assert: one that returns false
 * would pass at once.
 */
const until = <Answer>(check: () => Promise<Answer>) => vi.waitFor(check, { timeout: 90_000, interval: 100 });
const charges = async () => {
  const all = (await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string }[];
  return all.map(({ item }) => item);
};

/** What the card of a request says when its agent has ended. */
async function say(page: Page, words: string): Promise<string> {
  const cards = page.locator('[data-run-id]');
  // Cards are counted before sending, so the count is the index of the new one: with two there,
  // `nth(2)` is the third. A failed run ends the wait as well, and its text is returned.
  const before = await cards.count();
  await page.getByRole('textbox', { name: 'Message' }).click();
  await page.keyboard.type(words);
  await page.keyboard.press('Enter');
  const card = cards.nth(before);
  await card.and(page.locator('[data-state=done], [data-state=failed]')).waitFor({ timeout: 90_000 });
  return card.innerText();
}

test('scripts of an agent pay in the person’s name for media alone, and the Vantora agent for its thoughts', async () => {
  const { page } = await bench.openApp({
    env: {
      ...{ VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' },
      VANTORA_AGENT_LAUNCHER: join(import.meta.dirname, '../dev/agent/package/launcher.mjs'),
    },
  });
  await openFilm(page, 'Ferry');
  // The key stands in double quotes, so the agent's shell puts in the value of a variable such as
  // `$ZENTRIK_API_KEY`. The JSON in single quotes goes out as it is.
  const ask = (key: string, address: string) =>
    `run \`curl -s -H "content-type: application/json" -H "x-api-key: ${key}" -d '{"prompt":"a gull"}' ${address}\``;
  expect(await say(page, ask('test', '$ZENTRIK_API_BASE/v3/images'))).toContain('unauthorized');
  // The key is the right one, but the path climbs out of the media API to the model.
  expect(await say(page, ask('$ZENTRIK_API_KEY', '$ZENTRIK_API_BASE/../model/messages'))).toContain('unauthorized');
  expect(await charges()).toEqual([]);
  expect(await say(page, ask('$ZENTRIK_API_KEY', '$ZENTRIK_API_BASE/v3/images'))).toContain('completed');
  expect(await charges()).toEqual(['/v3/images']);

  await page.getByRole('button', { name: /^Agent: / }).click();
  await page.getByRole('menuitemradio', { name: 'Vantora agent' }).click();
  expect(await say(page, 'make the title red')).toContain('The title is red now.');
  expect(await charges()).toEqual(['/v3/images', '/v1/agent/messages']);
});

test('a film that the cloud was rendering when the app was killed comes with the next start, and is paid once', async () => {
  // The first test has left charges behind, and the count below starts from none.
  await fetch(`${house.address}/dev/reset`, { method: 'POST' });
  const exports = join(await bench.place(), 'exports');
  const env = {
    ...{ VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada', VANTORA_CLOUD_POLL_SECONDS: '0.2' },
    XDG_DOWNLOAD_DIR: exports,
  };
  const renders = async () =>
    ((await (await fetch(`${house.address}/dev/ledger`)).json()) as { item: string }[]).filter(({ item }) =>
      item.endsWith('/renders'),
    );
  const { page, pid } = await bench.openApp({ env });
  await openFilm(page, 'Frames');
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('radio', { name: 'Cloud' }).click();
  await page.getByRole('button', { name: /^Export MP4/ }).click();
  // The house must have the order before the app dies, or there is no render to come back to.
  await until(async () => expect(await renders()).toHaveLength(1));
  // SIGKILL cannot be caught, so the app gets no chance to save anything on its way out.
  process.kill(pid, 'SIGKILL');
  // Signal 0 only asks whether the process exists, and throws once it is gone.
  await until(async () => expect(() => process.kill(pid, 0)).toThrow());
  await page.close();

  await bench.openApp({ env });
  await until(async () => expect(await readdir(exports)).toEqual(['Frames.mp4']));
  // The second start asks again, and the house counts that under the same entry.
  expect(await renders()).toMatchObject([{ asked: 2 }]);
});
