import { mkdtemp, readFile, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let home: string;
beforeAll(async () => {
  // A computer on which no agent was ever installed.
  home = await mkdtemp(join(tmpdir(), 'vantora-home-'));
  Object.assign(process.env, {
    HOME: home,
    SHELL: '/bin/bash',
    PATH: `${dirname(process.execPath)}:/usr/bin:/bin`,
    VANTORA_CLAUDE_INSTALLER: resolve('dev/agent/installers/claude'),
    VNA_STANDIN_HOME: join(home, 'talks'),
  });
  app = await (await import('./appInTab.testkit.ts')).openAppInTab({});
});
afterAll(async () => {
  await app.close();
  await rm(home, { recursive: true, force: true });
});

test('from no agent to a film: the request waits on Home, through an installation and a sign-in, and goes once', async () => {
  const page = app.page();
  const words = page.getByRole('textbox', { name: 'What is the film about?' });
  const start = page.getByRole('button', { name: 'Let’s go' });
  await words.click();
  await page.keyboard.type('film launch');
  await start.click();

  // Whoever gives up halfway has lost nothing, and nothing goes on behind their back.
  await page.getByRole('button', { name: 'Install Claude Code' }).click();
  await page.getByRole('progressbar', { name: 'Installing Claude Code' }).waitFor();
  await page.getByRole('button', { name: 'Not now' }).click();
  await start.waitFor();
  expect(await words.innerText()).toContain('film launch');
  expect(await readdir(home)).not.toContain('.local');

  await start.click();
  await page.getByRole('button', { name: 'Install Claude Code' }).click();
  await page.getByRole('button', { name: 'Sign in to Claude Code' }).click();
  const code = page.getByLabel('Paste the code from your browser');
  await page.getByRole('link', { name: 'Open the sign-in page again' }).waitFor();
  await code.fill('abc#of-another-sign-in');
  await code.press('Enter');
  await page.getByText('This code is from an earlier sign-in').waitFor();
  await code.fill('abc');
  await code.press('Enter');

  await expect
    .poll(() => page.locator('[data-run-id]').last().getAttribute('data-state'), { timeout: 60_000 })
    .toBe('done');
  expect(await page.locator('[data-run-id]').count()).toBe(1);
  const [project] = await readdir(app.projects);
  expect(await readFile(join(app.projects, project!, 'index.html'), 'utf8')).toContain('First boat');
});
