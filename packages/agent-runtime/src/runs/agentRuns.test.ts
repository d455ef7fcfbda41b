/*
 * Runs a real agent queue against a copy of a sample film, with the programs in `dev/agent/bin`
 * found before installed ones. Each test gets a fresh temporary folder, which holds the project,
 * the log and the memory folder named in the environment. A test sends an instruction, waits
 * through the queue's events until the job is no longer live, and then checks the job and the page
 * on disk.
 */
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { cp, mkdtemp, readFile, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { type AgentRuns, createAgentRuns } from './agentRuns.ts';

const root = fileURLToPath(new URL('../../../..', import.meta.url));
let folder: string;
let project: string;
let logFile: string;
let runs: AgentRuns;

beforeEach(async () => {
  // The temporary folder can be a link, as on macOS; its real path keeps later paths comparable.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'vna-runs-')));
  project = join(folder, 'film');
  logFile = join(folder, 'asked.jsonl');
  // A copy, because the runs change the project's files.
  await cp(join(root, 'dev/films/frames'), project, { recursive: true });
  runs = start();
});

afterEach(async () => {
  // The runs end first, so that none of them still writes into the folder while it is removed.
  await runs.end();
  await rm(folder, { recursive: true, force: true });
});

function start() {
  // The first match in `PATH` wins, so this folder has to stand in front.
  const PATH = `${join(root, 'dev/agent/bin')}:${process.env.PATH}`;
  const env = { ...process.env, PATH, VNA_STANDIN_LOG: logFile, VNA_STANDIN_HOME: join(folder, 'memory') };
  return createAgentRuns({
    environment: { get: async () => env },
    access: async () => 'full',
    history: { begin: async () => ({ end: async () => null }) },
  });
}

const send = (instruction: string, more: object = {}) =>
  runs.table.enqueue({ projectPath: project, engine: 'claude', instruction, ...more });

/** Waits until the job is as asked. */
function until(id: string, is: (job: AgentJob) => unknown): Promise<AgentJob> {
  return new Promise((settle) => {
    const look = (job: AgentJob | undefined) => {
      // Events of other jobs come through here too and are passed over.
      if (job?.id !== id || !is(job)) return;
      stop();
      settle(job);
    };
    const stop = runs.table.onEvent(({ job }) => look(job));
    // Looks once after subscribing, as the job may already be as asked and send no further event.
    // It has to follow the line above, because `look` calls `stop`.
    look(runs.table.show(id));
  });
}
/**
 * A failed job ends the wait as well, so a test has to check `status` itself.
 */
const ended = (id: string) => until(id, (job) => !isLive(job));
const page = () => readFile(join(project, 'index.html'), 'utf8');
const asked = async () =>
  (await readFile(logFile, 'utf8'))
    .trim()
    .split('\n')
    .map(
      (line) =>
        JSON.parse(line) as { pid: number; session: string; prompt: string; args: string[]; variables: string[] },
    );

test('a request becomes steps, words and a changed file', async () => {
  const id = send('make the title red');
  const job = await ended(id);
  expect(job).toMatchObject({
    status: 'done',
    message: 'The title is red now.',
    context: { tokens: 1500, window: 200_000 },
  });
  // Each entry is cut down to its kind and its text or file; one with neither, like `write`, gives
  // an empty string. The order counts too.
  expect(
    job.log.map((entry) => [entry.kind, 'text' in entry ? entry.text : 'file' in entry ? entry.file : '']),
  ).toEqual([
    ['thinking', 'Looking at the project first.'],
    ['text', 'I change the heading.'],
    ['step', 'index.html'],
    ['write', ''],
    ['text', 'The title is red now.'],
  ]);
  // The message alone would not prove the change, so the file itself is read.
  expect(await page()).toContain('<h1 style="color: red"');
});
