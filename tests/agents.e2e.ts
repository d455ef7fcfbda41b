/*
 * Runs the agent engines but for `quor` in the app, compares what it reports of them, then kills
 * it in mid-run and checks what the next start makes of that. `start` opens the app with the
 * programs of `dev/agent/bin` ahead on the `PATH` and wraps the page's `desktop.agent` in short
 * calls. Each engine works in a film folder of its own name, so they can run side by side. The
 * second test needs the first: it undoes its own run and then the finished `claude` run from
 * before.
 */
import { engineFacts } from '@vantora/agents/engineFacts.data.ts';
import { readStandInLog } from '@vantora/runs/standInLog.testkit.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { listProcesses, treeOf } from '@vantora/system/process/processTable.ts';
import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createWorkbench } from '../bench/workbench.ts';

const bench = createWorkbench();
const engines = Object.keys(engineFacts).filter((engine) => engine !== 'quor');
let projects: string;
let log: string;
let app: Awaited<ReturnType<typeof start>>;

/**
 * Looks again until the answer is truthy and hands that answer back. A `look` therefore says "not
 * yet" with false or undefined.
 */
const until = <Found>(look: () => Promise<Found>) => vi.waitUntil(look, { timeout: 240_000, interval: 100 });
const pageOf = (name: string) => readFile(join(projects, name, 'index.html'), 'utf8');

async function start() {
  // Some agents learn of the app's tools only from files in the home folder.
  const HOME = join(await bench.place(), 'home');
  // `recursive` also makes this pass when the folder is there already, as on the second start.
  await mkdir(HOME, { recursive: true });
  const PATH = `${resolve('dev/agent/bin')}:${dirname(process.execPath)}:/usr/bin:/bin`;
  const { page, pid } = await bench.openApp({ env: { HOME, PATH, SHELL: '/bin/sh', VNA_STANDIN_LOG: log } });
  // Arguments go through JSON, so they have to be plain values; an undefined one would arrive as
  // null.
  const call = <Answer>(method: string, ...args: unknown[]) =>
    page.evaluate<Answer>(`desktop.agent.${method}(...${JSON.stringify(args)})`);
  const jobs = (name: string) => call<AgentJob[]>('jobs', join(projects, name));
  await page.evaluate('desktop.projects.list()');
  return {
    ...{ page, pid, call, jobs },
    send: (name: string, words: string, engine = name) => call('run', join(projects, name), words, engine, null, {}),
    // Takes the first job of the list or none: while that one does not fit, an older one that
    // would fit is not taken in its place. Without `is` it waits for the end of the run.
    newest: (name: string, is: (job: AgentJob) => unknown = (job) => !isLive(job)) =>
      until(async () => (await jobs(name)).slice(0, 1).find(is)),
  };
}

beforeAll(async () => {
  projects = await bench.films(engines, 'frames');
  await writeJson(join(await bench.place(), 'data/agents.json'), { access: 'full' });
  // `start` passes `log` on to the app, so it has to be set before.
  log = join(await bench.place(), 'agents.jsonl');
  app = await start();
});
afterAll(() => bench.close());

test('one scenario in the form of every agent gives the same card, and each finds the app’s tools by itself', async () => {
  async function tour(engine: string) {
    await app.send(engine, 'tour');
    // Ends at a question or at the end of the run, so an engine that fails before it asks does not
    // hold up the test until the time is out.
    const { id, question } = await app.newest(engine, (job) => job.question ?? !isLive(job));
    if (question) await app.call('answer', id, question.id, { [question.items[0]!.id]: ['Warm'] });
    const { asked, changedFiles, log: entries, message, notice, status } = await app.newest(engine);
    // Brings commands and file steps into one form, such as `['ls nowhere', true]` for a command
    // that failed, and drops entries of other kinds. `Boolean` makes a missing `failed` false.
    const steps = entries.flatMap((entry) => {
      if (entry.kind === 'command') return [[entry.command, Boolean(entry.failed)]];
      return entry.kind === 'step' ? [[entry.file ?? entry.target, Boolean(entry.failed)]] : [];
    });
    return { engine, status, message, notice, changedFiles, answer: asked?.[0]?.answer, steps };
  }
  const card = {
    status: 'done',
    message: 'It is Warm now.',
    notice: undefined,
    changedFiles: ['index.html'],
    answer: 'Warm',
  };
  const steps = [
    ['echo fine', false],
    ['ls nowhere', true],
    ['index.html', false],
  ];
  expect(await Promise.all(engines.map(tour))).toEqual(
    // OpenClaw only sums up its calls.
    engines.map((engine) => ({
      engine,
      ...card,
      steps: engine === 'openclaw' ? [[expect.stringMatching(/^3 calls/), false]] : steps,
    })),
  );
});

test('the app is killed in mid-run: afterwards the run is told as ended, nothing of it lives, and all can be undone', async () => {
  // Kept as the state to come back to: the job and the page as the first test left them.
  const [first, warm] = [(await app.jobs('claude'))[0]!, await pageOf('claude')];
  await app.send('claude', 'title "Half done", then be stubborn');
  // The kill has to come after a change, or there would be nothing to undo.
  await until(async () => (await pageOf('claude')).includes('Half done'));
  // The last entry with a prompt belongs to the run just sent.
  const { pid } = (await readStandInLog(log)).findLast(({ prompt }) => prompt)!;
  // `find` gives undefined while the tree has fewer than three processes, so this waits until the
  // run has started children that could outlive it.
  const tree = await until(async () => [treeOf(pid, await listProcesses())].find(({ length }) => length >= 3));
  // SIGKILL cannot be caught, so the app has no chance to end its children or to note that the run
  // is over.
  process.kill(app.pid, 'SIGKILL');
  await app.page.close();
  // Until it is gone, the next start would take it for a running copy.
  await expect.poll(() => listProcesses().then((rows) => rows.some((row) => row.pid === app.pid))).toBe(false);

  app = await start();
  expect(await app.jobs('claude')).toMatchObject([
    { status: 'cancelled', cutOff: true },
    // Pictures of its changes may have come later.
    { id: first.id, status: 'done', log: expect.arrayContaining(first.log), fileEdits: first.fileEdits },
  ]);
  // A number can be given to a new process once the old one is gone, so the start time has to
  // match too.
  const isOfRun = (row: (typeof tree)[number]) =>
    tree.some((own) => own.pid === row.pid && own.startedAt === row.startedAt);
  await until(async () => !(await listProcesses()).some(isOfRun));
  // Takes back the half-done run. The undo of `first` then leads on to the film as it was copied.
  await app.call('stepHistory', join(projects, 'claude'), 'undo');
  expect(await pageOf('claude')).toBe(warm);
  await app.call('undo', first.id);
  expect(await pageOf('claude')).toBe(await readFile('dev/films/frames/index.html', 'utf8'));
});
