/*
 * Tries the agent settings with a throwaway home folder, so that the programs and settings of the
 * person running it stay out of play. The setup installs two agents there, writes a Codex settings
 * file, and opens the app on the Agents page. Both tests go on from that page: one gives up a
 * sign-in and then completes it, the other connects Codex and looks at the files and the address
 * that result.
 */
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

let app: AppInTab;
let home: string;
/**
 * The connection test expects this text back twice: at the head of the changed file and,
 * unaltered, in the copy beside it.
 */
const codexSettings = '# mine\nmodel = "best"\n';

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'vantora-settings-'));
  // Installers and app get the same values, so the app looks for the agents where they were put.
  // The home's own bin folder comes first in PATH, ahead of the system's; the folder of the
  // running Node follows it.
  const env = {
    HOME: home,
    SHELL: '/bin/bash',
    PATH: `${join(home, '.local/bin')}:${dirname(process.execPath)}:/usr/bin:/bin`,
    VNA_STANDIN_INSTALL_SECONDS: '0',
  };
  // Both are there, and nobody is signed in to them.
  for (const name of ['claude', 'codex']) await runFile(resolve('dev/agent/installers', name), [], { env });
  const claude = join(home, '.local/bin/claude');
  const script = await readFile(claude, 'utf8');
  await writeFile(claude, script.replace('\n', `\n[ "$2" = login ] && echo $$ > '${home}/signing-in'\n`));
  await mkdir(join(home, '.codex'));
  await writeFile(join(home, '.codex/config.toml'), codexSettings);
  app = await openAppInTab({}, { env });
  await app.page().getByRole('button', { name: 'Settings' }).click();
  await app.page().getByRole('button', { name: 'Agents', exact: true }).click();
});
afterAll(async () => {
  await app.close();
  // The app is closed before this, as it works inside the folder. The retries help where a file is
  // still held for a moment.
  await rm(home, { recursive: true, force: true, maxRetries: 10 });
});

test('an agent is signed in to from its row, which then says so; one that was given up leaves nothing running', async () => {
  const page = app.page();
  const row = page.locator('[data-harness=claude]');
  await row.getByText('Not signed in').waitFor();
  const signIn = row.getByRole('button', { name: 'Sign in Claude Code' });
  await signIn.click();
  const code = page.getByLabel('Paste the code from your browser');
  await code.waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Close' }).click();
  const pid = Number(await readFile(join(home, 'signing-in'), 'utf8'));
  await expect.poll(async () => (await listProcesses()).some((row) => row.pid === pid)).toBe(false);

  await signIn.click();
  // A locator is looked up anew at each use, so this one finds the field of the second dialog
  // although it was made for the first.
  await code.fill('abc');
  await code.press('Enter');
  await expect.poll(() => row.getAttribute('data-state')).toBe('ready');
  await row.getByText('v9.9.9').waitFor();
});

test('a chat app is connected with a yes: its settings keep all else, and the page never sees the key', async () => {
  const page = app.page();
  await page.getByRole('button', { name: 'Connect Codex' }).click();
  await page.getByRole('button', { name: 'Edit file' }).click();
  await page.locator('[data-chat-app=codex][data-connected=true]').waitFor();
  const file = join(home, '.codex/config.toml');
  // Without the m flag the ^ means the start of the file: the old text must come first and
  // unchanged, then one blank line, then the new section.
  expect(await readFile(file, 'utf8')).toMatch(/^# mine\nmodel = "best"\n\n\[mcp_servers\.vantora\]/);
  expect(await readFile(`${file}.before-vantora`, 'utf8')).toBe(codexSettings);

  await page.getByRole('button', { name: 'Show address: Another app' }).click();
  const address = page.getByText('/mcp?token=');
  await address.waitFor();
  // After token= the shown text may hold nothing but dots up to its end; a single readable
  // character would fail the match.
  expect(await address.innerText()).toMatch(/token=•+$/);
});
