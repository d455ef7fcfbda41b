/*
 * Checks that the brand kit picked for a film reaches the inspector, the saved file and the
 * agent's prompt, and that no kit is shown when the app has no service. Each test opens an app of
 * its own, and the environment given to openBoat decides whether there is a service. What the
 * agent was asked is read from its log, where a prompt is found by words typed for that message
 * alone.
 */
import { readStandInLog } from '@vantora/runs/standInLog.testkit.ts';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { openHouse } from '../dev/service/house.ts';
import { openAppInTab } from './appInTab.testkit.ts';

/**
 * Opening the film is left to the caller, so that a test can look at the home page first.
 */
async function openBoat(env: NodeJS.ProcessEnv) {
  const app = await openAppInTab({ Boat: 'launch' }, { env });
  onTestFinished(() => app.close());
  const page = app.page();
  const tile = page.getByRole('main').getByRole('listitem').filter({ hasText: /boat/i });
  async function open() {
    await tile.getByRole('button').first().click();
    await page.getByRole('gridcell', { name: /^Every morning/ }).waitFor();
  }
  return { app, page, open };
}

async function openDetails(page: Page) {
  await page.getByRole('gridcell', { name: /^Every morning/ }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Details' }).click();
  return page.getByRole('region', { name: 'Inspector' });
}

test('a film follows the kit that the person picks: its colours by name, and its agent by word and logo', async () => {
  const house = await openHouse();
  // Vitest runs these hooks in reverse order, so the app, opened later, closes before the service
  // it uses.
  onTestFinished(() => house.close());
  const { app, open, page } = await openBoat({ VANTORA_SIGNIN_SITE: house.address, VANTORA_TEST_ACCOUNT: 'ada' });
  await open();
  await page.getByRole('button', { name: 'Brand kit: Holm Ferries' }).click();
  await page.getByRole('option', { name: /^Nattlys/ }).click();
  await page.getByRole('button', { name: 'Brand kit: Nattlys' }).waitFor();

  const inspector = await openDetails(page);
  // A label with "#" shows a bare value; once a colour of the kit is picked, the label bears its
  // name, Lamp.
  await inspector.getByRole('button', { name: /^Colou?r: #/ }).click();
  await page.getByRole('group', { name: 'Colours of Nattlys' }).getByRole('button', { name: 'Lamp' }).click();
  await page.keyboard.press('Escape');
  await inspector.getByRole('button', { name: /^Colou?r: Lamp/ }).waitFor();
  const film = () => readFile(join(app.projects, 'Boat/index.html'), 'utf8');
  await expect.poll(film).toMatch(/#d9a441/i);
  await inspector.getByRole('button', { name: /Young Serif/ }).click();
  await page.getByRole('option', { name: 'Unbounded' }).first().click();
  // The pattern cannot pass a closing brace, so the family and its font file must stand in the
  // same rule.
  await expect.poll(film).toMatch(/@font-face[^}]*Unbounded[^}]*\.woff2/);

  await page.getByRole('textbox', { name: 'Message' }).fill('Say hello');
  await page.keyboard.press('Enter');
  const asked = async () => (await readStandInLog(app.agentLog)).find(({ prompt }) => prompt.includes('Say hello'));
  await expect.poll(asked).toBeDefined();
  const { prompt } = (await asked())!;
  expect(prompt).toContain('Lamp #D9A441 (accent)');
  // The prompt names the logo by its path within the project. Without such a path exec gives null,
  // and the test fails right here.
  const [logo = ''] = /assets\/brand-kit\/kit-nattlys\/[\w.-]+\.png/.exec(prompt)!;
  expect(existsSync(join(app.projects, 'Boat', logo))).toBe(true);

  await page.getByRole('textbox', { name: 'Message' }).click();
  await page.keyboard.type('Paint it @cla');
  await page.getByRole('option', { name: /^Clay/ }).click();
  await page.keyboard.press('Enter');
  const second = async () => (await readStandInLog(app.agentLog)).find((one) => one.prompt.includes('Paint it'));
  await expect.poll(second).toBeDefined();
  // A dot does not match a line break, so the colours must stand on the line right after the
  // heading.
  expect((await second())!.prompt).toMatch(/Selected brand items for this message.*\nColors: Clay #8C5A3C/);
});

test('without the maker’s service nothing tells of brand kits', async () => {
  const { open, page } = await openBoat({});
  // A page still empty would also show no kit, so the count waits until the prompt is there.
  await page.getByRole('textbox').first().waitFor();
  expect(await page.getByText('Brand kit').count()).toBe(0);
  await open();
  const inspector = await openDetails(page);
  await inspector.getByRole('button', { name: /^Colou?r: #/ }).click();
  // For the same reason the colour picker must be open before its kit colours are counted.
  await page.getByRole('textbox', { name: 'Hex color' }).waitFor();
  expect(await page.locator('[data-kit-chip], [aria-label^="Colours of"]').count()).toBe(0);
});
