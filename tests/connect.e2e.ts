/*
 * Takes a person without any agent from the first request to a finished film: installation given
 * up, installation done, a refused code, an accepted one, then the run. The app gets a home folder
 * of its own, and the installer script in it behaves differently on its first and second start.
 */
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let home: string;
beforeAll(async () => {
  // A computer on which no agent was ever installed.
  home = await mkdtemp(join(tmpdir(), 'vantora-home-'));
  // The first download never ends, however slow the person is to give it up.
  const installer = `#!/bin/sh
[ -s ~/first ] && VNA_STANDIN_INSTALL_SECONDS=0 exec '${resolve('dev/agent/installers/claude')}'
echo $$ > ~/first
exec sleep 600`;
  // The first start finds no ~/first, writes its process id there and becomes a sleep; exec keeps
  // the id, so the file names the sleeping process. The second start finds the file filled and
  // hands over to the quick installer.
  await writeFile(join(home, 'installer'), installer, { mode: 0o755 });
  const env = {
    HOME: home,
    SHELL: '/bin/bash',
    PATH: `${dirname(process.execPath)}:/usr/bin:/bin`,
    VANTORA_CLAUDE_INSTALLER: join(home, 'installer'),
  };
  app = await openAppInTab({}, { env });
});
afterAll(async () => {
  await app.close();
  await rm(home, { recursive: true, force: true, maxRetries: 10 });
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
  // A file that is created but not yet written reads as 0, so the poll waits for a number above 1.
  const first = () => readFile(join(home, 'first'), 'utf8').then(Number);
  await expect.poll(first).toBeGreaterThan(1);
  const pid = await first();
  await page.getByRole('button', { name: 'Not now' }).click();
  await start.waitFor();
  await expect.poll(() => words.innerText()).toContain('film launch');
  // Giving up must end the installer's process too, not just close the dialog.
  await expect.poll(async () => (await listProcesses()).some((row) => row.pid === pid)).toBe(false);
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

  await expect.poll(() => page.locator('[data-run-id]').last().getAttribute('data-state')).toBe('done');
  // Start was pressed twice, yet the request may run only once.
  expect(await page.locator('[data-run-id]').count()).toBe(1);
  const [project] = await readdir(app.projects);
  expect(await readFile(join(app.projects, project!, 'index.html'), 'utf8')).toContain('First boat');
});
