/*
 * Sets up a throwaway project on disk and runs the real job service over it, so that a test can
 * send a request and wait for the state it expects. One call makes the folder, the environment and
 * a first start. Later starts share that folder, environment and log, so a test can go on as after
 * a restart. The cleanup is registered with vitest, so the call belongs inside a running test.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { cp, mkdtemp, readFile, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { onTestFinished } from 'vitest';

import { type AgentRunsParts, createAgentRuns } from './agentRuns.ts';
import type { NewJob } from './jobTable.ts';
import { readStandInLog } from './standInLog.testkit.ts';

export const repository = fileURLToPath(new URL('../../..', import.meta.url));

/** Runs in a film and a home of their own, with the stand-in agent under every name. All goes with the test. */
export async function openRuns(parts: Partial<AgentRunsParts> = {}, variables: NodeJS.ProcessEnv = {}) {
  liftTimeLimits();
  // The temporary folder may be reached through a link; resolving it first keeps later path
  // comparisons equal.
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'vna-runs-')));
  const [project, logFile] = [join(folder, 'film'), join(folder, 'asked.jsonl')];
  await cp(join(repository, 'dev/films/frames'), project, { recursive: true });
  const env: NodeJS.ProcessEnv = {
    PATH: `${join(repository, 'dev/agent/bin')}:${process.env.PATH}`,
    HOME: join(folder, 'home'),
    VNA_STANDIN_LOG: logFile,
    VNA_STANDIN_HOME: join(folder, 'memory'),
    ...variables,
  };
  const started: ReturnType<typeof createAgentRuns>[] = [];
  // Runs end before the folder goes, so that none still works in it while it is removed.
  onTestFinished(async () => {
    await Promise.all(started.map((runs) => runs.end()));
    await rm(folder, { recursive: true, force: true });
  });

  /** As one start of the app. */
  function start(more: Partial<AgentRunsParts> = {}) {
    const runs = createAgentRuns({
      environment: async () => env,
      access: async () => 'full',
      computer: async () => 'this one',
      history: { begin: async () => ({ end: async () => null }) },
      ...parts,
      ...more,
    });
    started.push(runs);
    const send = (instruction: string, others: Partial<NewJob> = {}) =>
      runs.table.enqueue({ projectPath: project, engine: 'claude', instruction, ...others });
    // Settles at once if the job already fits. The listener is added before the first look, so no
    // change slips between, and `look` needs `stop` to be set by then. A state that never comes
    // leaves the promise pending.
    const until = (id: string, is: (job: AgentJob) => unknown) =>
      new Promise<AgentJob>((settle) => {
        const look = (job: AgentJob | undefined) => {
          if (job?.id !== id || !is(job)) return;
          stop();
          settle(job);
        };
        const stop = runs.table.onEvent(({ job }) => look(job));
        look(runs.table.show(id));
      });
    return { runs, send, until, ended: (id: string) => until(id, (job) => !isLive(job)) };
  }

  const asked = () => readStandInLog(logFile);

  return { ...start(), start, folder, project, env, asked, page: () => readFile(join(project, 'index.html'), 'utf8') };
}
