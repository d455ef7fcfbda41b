/*
 * Builds a repository whose settings name programs that would create the file `started`, then puts
 * the same question to it through `runGit` and through plain `git`. The file must be absent after
 * the first and present after the second.
 */
import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { runFile } from './runFile.ts';
import { runGit } from './runGit.ts';

test('a stranger’s repository starts none of the programs that it names', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-git-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const git = (...args: string[]) => runFile('git', args, { cwd: folder });
  await git('init', '-q');
  // What is missing is fetched from where the repository says, by the program that it names.
  const missing = '0123456789012345678901234567890123456789';
  // The first three settings make `origin` a place from which git fetches missing objects on
  // demand.
  const named = {
    'core.repositoryFormatVersion': '1',
    'extensions.partialClone': 'origin',
    'remote.origin.promisor': 'true',
    'remote.origin.url': folder,
    'remote.origin.uploadpack': `touch ${join(folder, 'started')};`,
    'core.fsmonitor': `touch ${join(folder, 'started')};`,
    'core.sshCommand': `touch ${join(folder, 'started')};`,
  };
  for (const [name, value] of Object.entries(named)) await git('config', name, value);
  // `^{tree}` forces git to open the object; a full id alone would be echoed without a look.
  const asks = ['rev-parse', `${missing}^{tree}`] as const;
  await runGit(folder, asks).catch(() => undefined);
  expect(existsSync(join(folder, 'started'))).toBe(false);
  // Shows that the trap works, since otherwise the check above would prove nothing.
  await git(...asks).catch(() => undefined);
  expect(existsSync(join(folder, 'started')), 'without the guard it does').toBe(true);
});
