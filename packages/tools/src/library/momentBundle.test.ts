/*
 * Runs `momentBundleStep` against a stubbed server and checks both how it ends and whether
 * anything was written into the project.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readdir } from 'node:fs/promises';
import { Response } from 'undici';
import { expect, test } from 'vitest';

import { makeHome } from '@vantora/projects/list/list.testkit.ts';
import { momentBundleStep } from './momentBundle.ts';

test.each([
  { why: 'the right archive is kept', sent: 'code', to: '.vantora/refs/m1.tar.gz', ends: 0 },
  { why: 'another one is not', sent: 'evil', to: '.vantora/refs/m1.tar.gz', ends: 1 },
  { why: 'nor is any kept elsewhere', sent: 'code', to: 'index.html', ends: 'moment-bundle: expected' },
])('$why', async ({ sent, to, ends }) => {
  const film = await (await makeHome()).project('Film');
  const bundles = { base: 'https://library.test', fetch: async () => new Response(sent) };
  // The size 4 fits both `code` and `evil`, so the second case can fail by its hash alone.
  const args = ['m1', contentHash('code'), '4', to];
  // A refusal is cut to 23 characters, the length of `moment-bundle: expected`.
  const end = await momentBundleStep({ args, cwd: film }, film, bundles, new AbortController().signal).then(
    ({ code }) => code,
    (failure: Error) => failure.message.slice(0, 23),
  );
  expect([end, (await readdir(film)).includes('.vantora')]).toEqual([ends, ends === 0]);
});
