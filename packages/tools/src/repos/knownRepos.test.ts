/*
 * Checks which repositories are listed from the saved file, and in what order, after several
 * requests have been sent.
 */
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { createKnownRepos } from './knownRepos.ts';

test('code that was sent is listed after the next launch: the project’s own first, none that is gone or was not taken', async () => {
  const { project, send } = await openJobs();
  const file = join(project, 'repos.json');
  const repos = createKnownRepos(file);
  async function sendRepo(name: string, more = {}) {
    await mkdir(join(project, name));
    const attachments = [{ kind: 'repo', path: `reference:${join(project, name)}`, origin: 'dialog' as const }];
    await repos.follow(send({ attachments, ...more }));
  }
  await sendRepo('site');
  await sendRepo('gone');
  await sendRepo('shop', { projectPath: join(project, 'other') });
  // Sent last, it would head the general list if it were remembered; follow passes it over because
  // a job that was not taken is not live.
  await sendRepo('refused', { notTaken: { kind: 'failed', engine: 'claude', message: 'No.', notTaken: true } });
  await rm(join(project, 'gone'), { recursive: true });
  // A new instance for each call has just the file to go by, as after a launch.
  const names = async (folder?: string) => (await createKnownRepos(file).list(folder)).map(({ name }) => name);
  expect([await names(), await names(project)]).toEqual([
    ['shop', 'site'],
    ['site', 'shop'],
  ]);
});
