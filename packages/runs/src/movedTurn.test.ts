/*
 * Starts a background process in a project and in a copy of it, moves a waiting turn to the copy,
 * answers its question and expects both processes to be gone after the turn.
 */
import { endTrees } from '@vantora/system/process/endTree.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { execFileSync } from 'node:child_process';
import { cp, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

import { openRuns } from './runs.testkit.ts';

test.runIf(process.platform === 'linux')('a turn that has moved leaves no server in either project', async () => {
  const { ended, folder, project, runs, send, until } = await openRuns();
  const other = join(folder, 'other');
  // Without the redirect, the process would hold the output pipe open and `execFileSync` would
  // wait out the 600 seconds.
  await writeFile(join(project, 'http-server'), 'exec >/dev/null 2>&1; sleep 600\n');
  await cp(project, other, { recursive: true });
  const id = send('ask');
  const { question } = await until(id, (job) => job.question);
  const servers = [project, other].map((cwd) =>
    Number(execFileSync('setsid', ['sh', '-c', 'sh ./http-server & echo $!'], { cwd }).toString()),
  );
  const alive = async () => (await listProcesses()).filter(({ pid }) => servers.includes(pid));
  // Runs also when the expectation fails, so no process outlives the test.
  onTestFinished(async () => {
    await endTrees(await alive());
  });

  await runs.moveTurn(runs.table.find(id)!, other);
  runs.controls.answer(id, question!.id, { [question!.items[0]!.id]: ['Warm'] });
  await ended(id);
  expect(await alive()).toEqual([]);
});
