/*
 * Runs allowPicks and settlePicks on a real temporary project, once for a run that succeeded and
 * once for one that failed, and looks at both the job and the note on disk.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { allowPicks, PICKS_FILE, settlePicks } from './inspirationPicks.ts';

test.each([
  {
    why: 'what an agent took is kept with its run',
    succeeded: true,
    picks: [{ id: 'm1', took: 'the slow turn' }],
    left: false,
  },
  { why: 'a run that failed leaves it to the next one', succeeded: false, picks: undefined, left: true },
])('$why', async ({ left, picks, succeeded }) => {
  const project = await mkdtemp(join(tmpdir(), 'picks-'));
  onTestFinished(() => rm(project, { recursive: true }));
  await mkdir(join(project, 'boards'));
  // Of these only the first survives: the second repeats its id, 'made-up' was never allowed, and
  // the last is blank once trimmed.
  const noted = [
    { id: 'm1', took: ' the slow turn ' },
    { id: 'm1', took: 'again' },
    { id: 'made-up', took: 'nothing' },
    { id: 'm2', took: ' ' },
  ];
  await writeFile(join(project, PICKS_FILE), JSON.stringify({ picks: noted }));
  await allowPicks(project, ['m1']);
  // A second call must add to the first; if it replaced the list, m1 would be lost.
  await allowPicks(project, ['m2']);
  // The old pick shows that earlier picks are cleared even when the run failed.
  const job = { projectPath: project, picks: [{ id: 'old', took: 'old' }] } as unknown as AgentJob;
  await settlePicks(job, succeeded);
  expect([job.picks, existsSync(join(project, PICKS_FILE))]).toEqual([picks, left]);
});
