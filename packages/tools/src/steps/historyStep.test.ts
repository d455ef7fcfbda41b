/*
 * Runs the history step against real histories on a temporary project. Each test starts with a
 * folder that holds only index.html; beginRun opens a turn, files it in a job and returns ask,
 * which sends arguments through runHistoryStep as a command would. The tests write straight to
 * disk between calls, so they also cover how the step takes in changes that nobody has recorded
 * yet.
 */
import { type JobRecord, newOwn } from '@vantora/runs/jobRecord.ts';
import { createRunHistory } from '@vantora/runs/runHistory.ts';
import { createProjectHistories } from '@vantora/studio-server/history/projectHistories.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import { existsSync, mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { runHistoryStep } from './historyStep.ts';
import type { StepParts } from './stepArguments.ts';

let project: string;
let histories: ReturnType<typeof createProjectHistories>;
beforeEach(() => {
  // The system's temporary folder can itself be a link, as on macOS, so the path is resolved once
  // here and later comparisons of paths see one spelling.
  const base = realpathSync(mkdtempSync(join(tmpdir(), 'vna-own-steps-')));
  mkdirSync((project = join(base, 'film')));
  writeFileSync(join(project, 'index.html'), 'start');
  histories = createProjectHistories({ root: () => join(base, 'histories'), ownerUrl: () => 'http://x', onStep() {} });
});
afterEach(async () => {
  // The histories live beside the project under the same base folder, which the next line removes,
  // so they are closed first.
  await histories.closeAll();
  rmSync(join(project, '..'), { recursive: true });
});

const who = { kind: 'agent', name: 'Codex' } as const;
const write = (name: string, text = name) => writeFileSync(join(project, name), text);
const isThere = (name: string) => existsSync(join(project, name));

async function beginRun(access: JobRecord['access'] = 'full') {
  const run = await createRunHistory(histories).begin(project);
  const job = { projectPath: project, engine: 'codex', access, own: newOwn() } as JobRecord;
  // An undo without an id looks the turn up by this same project path; without the entry it would
  // find no step of its own.
  job.own.turns.set(project, run.turn!);
  const parts = { films: { histories } } as unknown as StepParts;
  const ask = (...args: string[]) => runHistoryStep(parts, job, { step: 'history', args, cwd: project } as never);
  return { ask, end: () => run.end({ who, label: 'Request' }) };
}

test('an agent takes back what it has made in this run, never an earlier request', async () => {
  const earlier = await beginRun();
  write('film.html');
  await earlier.end();
  const run = await beginRun();
  write('notes.txt');
  expect((await run.ask('undo')).stdout).toMatch(/^Undid /);
  // film.html was recorded under the earlier run's turn, so the undo passes over it and takes only
  // notes.txt.
  expect([isThere('film.html'), isThere('notes.txt')]).toEqual([true, false]);
  await expect(run.ask('undo')).rejects.toThrow('Codex has no entry still in effect');
  write('title.html');
  // What it took back itself is no part of its work: the run's card neither shows it nor brings it back.
  expect((await run.end())?.files.map(({ path }) => path)).toEqual(['title.html']);
});

test('a file that is being written for the person is whole before an agent goes back', async () => {
  const run = await beginRun();
  const history = await histories.historyFor(project);
  const { step } = await history.record(PERSON, { label: 'One' }, ['index.html'], async () => ({
    result: write('index.html', 'one'),
  }));
  let isWhole = false;
  // Not awaited here, so that the restore below is asked for while the import is still between its
  // two writes.
  const importing = histories.writeAsPerson(
    project,
    'Import',
    async () => {
      write('a.mp4', 'half');
      await new Promise((next) => setTimeout(next, 200));
      write('a.mp4', 'whole');
      isWhole = true;
    },
    () => ['a.mp4'],
  );
  // A restore that did not wait would return within the 200 ms pause, with isWhole still false.
  await run.ask('restore', step!.id);
  expect(isWhole).toBe(true);
  await importing;
  // It can be brought back as it was: the step that removed it knows all of it.
  expect(history.list().at(-1)).toMatchObject({ who, files: [{ path: 'a.mp4', after: null }] });
});

test('what another program has written stays its own step when a newer version comes for the person', async () => {
  const history = await histories.historyFor(project);
  // Written before writeAsPerson starts and recorded by nobody, so it has to get a step of its own
  // or "theirs" would be lost under the newer text.
  write('notes.txt', 'theirs');
  const install = async () => write('notes.txt', 'newest');
  await histories.writeAsPerson(project, 'Get the newest version', install, () => ['notes.txt']);
  expect(history.list().map(({ label }) => label)).toEqual(['Changed by another program', 'Get the newest version']);
});

test('what the person allows agents now is not what they allowed this run', async () => {
  const run = await beginRun('auto');
  write('notes.txt');
  await expect(run.ask('undo')).rejects.toThrow('not run for an agent on Auto');
  // Listing works on Auto too, and its JSON is an array of steps whose ids the other verbs accept.
  const [{ id }] = JSON.parse((await run.ask('list', '--json')).stdout) as [{ id: string }];
  expect((await run.ask('pin', id)).stdout).toMatch(/^Pinned/);
});
