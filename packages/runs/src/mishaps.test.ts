/*
 * Tests what becomes of runs when something goes wrong around them: listeners that throw, agents
 * that hang, crash or leave, files that cannot be read or written. The first tests drive a job
 * table through `openJobs` and end its jobs by hand; later ones mostly use `openRuns` with real
 * shell processes, which are steered by files that the test writes into the project.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { readJsonLines } from '@vantora/system/files/jsonFile.ts';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

import { codexSessionHas } from '@vantora/agents/codex/threadFacts.ts';
import { createChatProcesses } from '@vantora/agents/processes/chatProcesses.ts';
import { runUnderProject } from './appWork.ts';
import { applyLineEvent, markEnded } from './foldEvent.ts';
import { createJobControls } from './jobControls.ts';
import { readJobLog } from './jobLog.ts';
import { createJobTable } from './jobTable.ts';
import { openJobs } from './jobs.testkit.ts';
import { restoreJob } from './restoreJob.ts';
import { askPerson } from './runApproval.ts';
import { createRunWindows } from './runWindows.ts';
import { openRuns } from './runs.testkit.ts';

/** An agent of the person's own that is one line of shell. */
const script = (line: string) => ({
  engine: 'own-sh',
  inner: { program: { id: 'own-sh', label: 'Sh', command: 'sh', args: ['-c', line] } },
});
/**
 * Zero, and so false for `until`, as long as the log is empty.
 */
const speaks = (job: AgentJob) => job.log.length;

test('a request that is sent while another one starts waits for it, also after a listener has failed', async () => {
  const { send, table } = await openJobs();
  table.onEvent(() => expect.unreachable());
  // The listener takes itself off before it sends, or its own request would call it again without
  // end. The listener above throws on the first event, and this one must be reached all the same.
  const stop = table.onEvent(() => (stop(), send()));
  send();
  expect(table.all().map(({ status }) => status)).toEqual(['running', 'queued']);
});

test('a fault of the runner ends its job, and work that comes during the quit is refused', async () => {
  const table = createJobTable({ run: () => Promise.reject(new Error('a slip')), log: { record() {}, clear() {} } });
  const id = table.enqueue({ projectPath: '/film', engine: 'claude', instruction: 'Do it' });
  // The runner's promise rejects, yet `ended` settles normally: the error shows only in the job's
  // status, and the project no longer counts as busy.
  await table.ended(id);
  expect([table.find(id)?.status, table.hasActive('/film')]).toEqual(['failed', false]);
  table.close();
  await expect(runUnderProject(table, '/film', async () => {})).rejects.toThrow('Vantora is closing.');
});

test('a turn that begins again keeps its place, its comments and the news that it has not heard', async () => {
  const { end, send, table } = await openJobs();
  const controls = createJobControls(table);
  const reviewCompletion = { projectId: 'p', comments: {} };
  const first = send({ reviewCompletion, inner: { notes: ['Brand kit: Holm'] } });
  const next = send({ behind: first.id });
  controls.tell(first.id, 'The clip is ready.');
  // Restarting makes a new job with an id of its own. It has to start before `next`, which was
  // already waiting, and take over the review, the request's notes and the note told to the first
  // run.
  const again = table.find((await controls.steer(first.id, { text: 'In red', mode: 'restart' }))!)!;
  // The new turn can start only when the old one has left the project's lane, so the old one is
  // ended by hand.
  await end(first, { status: 'cancelled' });
  expect([again.status, next.status, again.reviewCompletion]).toEqual(['running', 'queued', reviewCompletion]);
  expect(again.own.request.notes).toEqual(['Brand kit: Holm']);
  expect(controls.takeHeldNotes(again)).toEqual(['The clip is ready.']);
});

test('whoever waits in line hears that a request before them was taken back', async () => {
  const { send, table } = await openJobs();
  // The first runs and three wait. Taking back the second moves the last to place 2, and
  // cancelling the third moves it to 1. The listener comes after the sending, so it records only
  // these moves.
  const [, second, third, last] = [send(), send(), send(), send()];
  const places: unknown[] = [];
  table.onEvent(({ job }) => job.id === last.id && places.push(job.queuePlace));
  table.unqueue(second.id);
  table.cancel(third.id);
  expect(places).toEqual([2, 1]);
});

test('a run keeps its undo when the step of another film cannot be written', async () => {
  const { project, send } = await openJobs();
  const step = { id: 'step', files: [{ path: 'index.html' }], unpinned: ['index.html'] } as never;
  // Only the run's own project gets its step; closing the window of `/other` fails. `leave` must
  // still answer with the step that was written instead of rejecting as a whole.
  const end = async (folder: string) => (folder === project ? step : Promise.reject(new Error('disk full')));
  const job = send();
  const windows = createRunWindows({ begin: async (folder) => ({ end: () => end(folder) }) }, String);
  const { leave } = await windows.join(job, ['/other']);
  expect(await leave()).toMatchObject([{ historyEntryId: 'step', unpinned: ['index.html'] }]);
});

test('an endless answer is cleaned a few thousand times, not for each of its words, and ends whole', async () => {
  const job = (await openJobs()).send();
  const word = { type: 'prose', kind: 'text', text: 'x ', starts: false } as const;
  // Each truthy answer counts as one time that the job has something new to show. With 100,000
  // words, fewer than 6,000 may do so, since cleaning the whole text for each word would take ever
  // longer as it grows.
  const shown = Array.from({ length: 100_000 }, () => applyLineEvent(job, word, 1)).filter(Boolean);
  markEnded(job, 2);
  expect(shown.length).toBeLessThan(6000);
  // All words end up in a single entry that keeps the time of the first event, 1, not the 2 of the
  // end. Only the space after the last word is trimmed.
  expect(job.log).toEqual([{ kind: 'text', text: 'x '.repeat(100_000).trim(), at: 1 }]);
});

test('an agent that has answered and then hangs is ended', async () => {
  // Only the interval timers are faked. The shell, its output and `Date.now()` keep to real time,
  // so the test can leap over minutes while the process really runs.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { ended, send, until } = await openRuns();
  const id = send('hello', script('echo Done; sleep 600'));
  // The leap in time must come after the first words, since this is about silence after an answer,
  // not about an agent that never spoke.
  await until(id, speaks);
  vi.advanceTimersByTime(11 * 60_000);
  expect((await ended(id)).status).toBe('failed');
});

test('an agent that waits for the app is not hung, however long that takes', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { ended, project, runs, send, until } = await openRuns();
  const id = send('hello', script('echo Rendering; until [ -e made ]; do sleep 0.05; done'));
  await until(id, speaks);
  // Announces up to 3,600,000 ms of work by the app. The 50 minutes below are 3,000,000 ms, within
  // that span but far beyond the 11 minutes that end a silent agent in the test above.
  const done = runs.controls.serving(id, 3_600_000);
  vi.advanceTimersByTime(50 * 60_000);
  done();
  // Lets the shell's loop end, so the agent leaves by itself. The status `done` then shows that
  // nobody ended it during the wait.
  await writeFile(join(project, 'made'), '');
  expect((await ended(id)).status).toBe('done');
});

test('an agent that never speaks is told of with how far its launcher came', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  let hear = () => {};
  const heard = new Promise<void>((settle) => (hear = settle));
  // The first output on stderr settles `heard`; the other parts of the watcher do nothing.
  const watch = async () => ({ stderr: hear, line() {}, event() {}, async end() {} });
  const { ended, env, folder, send } = await openRuns({ watch });
  await writeFile(join(folder, 'mute'), '#!/bin/sh\necho "vantora-start: plugins" >&2; sleep 600', { mode: 0o755 });
  Object.assign(env, { VANTORA_AGENT_BIN: join(folder, 'mute') });
  const id = send('hello');
  // The launcher's line must have arrived before time leaps ahead, or the failure could not name
  // `plugins` as the stage that was reached.
  await heard;
  vi.advanceTimersByTime(3 * 60_000);
  const { failure } = await ended(id);
  expect(failure).toMatchObject({ failureKind: 'silent-start', startStage: 'plugins', toolsListed: false });
});

test('a Claude Code that goes away without a last word has not finished', async () => {
  const { ended, env, folder, send } = await openRuns();
  await mkdir(join(folder, 'bin'));
  // Called with `--input-format`, this `claude` reads one line and leaves with code 0 and without
  // a word. Even so the run must count as failed.
  const leaves = '#!/bin/sh\ncase "$*" in *--input-format*) read line; exit 0;; esac\n';
  // Other calls go on to the real search path, written into the script before its own folder is
  // put in front below. With the later path, `exec claude` would find this script again without
  // end.
  const others = `PATH='${env.PATH}' exec claude "$@"\n`;
  await writeFile(join(folder, 'bin', 'claude'), leaves + others, { mode: 0o755 });
  env.PATH = `${join(folder, 'bin')}:${env.PATH}`;
  expect((await ended(send('hello'))).status).toBe('failed');
});

test('half a message of a Codex that crashed is not told as its words', async () => {
  const { ended, send } = await openRuns();
  expect((await ended(send('crash', { engine: 'codex' }))).message).toContain('Codex stopped in the middle');
});

test('the question of an agent that is gone does not stand before its next turn', async () => {
  const { project, runs, send, until } = await openRuns();
  const request = { tool_name: 'AskUserQuestion', input: { questions: [{ question: 'Red?' }] } };
  // A question in the form of a control request, which the line reader recognises before any
  // engine's parser, so one line of shell can ask it.
  await writeFile(join(project, 'ask'), `${JSON.stringify({ type: 'control_request', request_id: 'q', request })}\n`);
  const id = send(
    'hello',
    script('if [ -e go ]; then echo Again; sleep 600; fi; cat ask; until [ -e go ]; do sleep 0.1; done'),
  );
  await until(id, ({ question }) => question);
  await runs.controls.steer(id, { text: 'In blue' });
  // The file does two things: it ends the loop of the first shell, and it makes a shell that
  // starts later say `Again` instead of asking once more.
  await writeFile(join(project, 'go'), '');
  const { question, status } = await until(id, speaks);
  expect([status, question]).toEqual(['running', undefined]);
});

test('a chat whose agent is gone ends its turn though its files cannot be removed; after the quit none starts', async () => {
  const chats = createChatProcesses();
  // Removing the turn's files fails, but `ended` must still settle with the program's exit code,
  // 3.
  const release = () => Promise.reject(new Error('busy'));
  const plan = vi.fn(async () => ({ program: 'sh', args: ['-c', 'exit 3'], cwd: '/', env: process.env, release }));
  const asked = { project: '/film', terms: '', plan };
  const turn = await chats.turn(asked, 'hello', { line() {}, stderr() {} }, new AbortController().signal);
  expect((await turn.ended).code).toBe(3);
  await chats.close();
  await chats.warm(asked);
  // The one call comes from the turn above; `warm` after `close` must not plan another process.
  expect(plan).toHaveBeenCalledOnce();
});

test('each damaged line of a log is told by its number, and what was taken back is there for those who ask', async () => {
  const { project } = await openJobs();
  const job = (id: string) => JSON.stringify({ id, projectPath: project, status: 'done' });
  const cleared = JSON.stringify({ type: 'tombstone', id: 'a', projectPath: project });
  const lines = [job('a'), 'nonsense', '[]', '{"type":"erase"}', '{"id":5}', '{"note":"x"}', cleared, job('b')];
  await mkdir(join(project, '.vantora'));
  await writeFile(join(project, '.vantora/agent-runs.jsonl'), lines.join('\n'));
  const codes = ['malformed-line', 'invalid-record', 'unknown-event', 'invalid-job'];
  expect(await readJobLog(project)).toMatchObject({
    jobs: [{ id: 'b' }],
    issues: codes.map((code, place) => ({ code, line: place + 2 })),
  });
  expect((await readJobLog(project, { includeCleared: true })).jobs).toHaveLength(2);
});

test('a project whose runs could not be read is read again', async () => {
  // Fails on the first call only. The second `open` must therefore try afresh and not hand out the
  // first failure again.
  const computer = vi.fn(async () => 'this one').mockRejectedValueOnce(new Error('busy'));
  const { project, runs } = await openRuns({ computer });
  await expect(runs.open(project)).rejects.toThrow('busy');
  await expect(runs.open(project)).resolves.toBeUndefined();
});

test('the answers of the person are kept beside the project, but no secret one', async () => {
  const { project, runs, send } = await openRuns({ answersFile: async (film) => `${film}.answers` });
  const id = send('hello', script('sleep 600'));
  const usual = { header: '', options: [], multiple: false, other: true };
  const items = [
    { ...usual, id: 'a', question: 'Keep it?', asked: 'look', secret: false },
    { ...usual, id: 'b', question: 'The key?', secret: true },
  ];
  // Not awaited, since it waits for the answer that the next line gives.
  void askPerson(runs.table, id, { items });
  runs.controls.answer(id, runs.table.show(id)!.question!.id, { a: ['Yes'], b: ['sesame'] });
  await runs.end();
  // The secret question is kept, but `Hidden` takes the place of what was typed.
  expect(await readJsonLines(`${project}.answers`)).toMatchObject([
    { question: 'Keep it?', asked: 'look', answer: 'Yes' },
    { question: 'The key?', answer: 'Hidden' },
  ]);
});

test('of the reviewers’ comments only those count that were sent, and that the agent calls done', async () => {
  const { ended, send } = await openRuns();
  const revisions = { statusRevision: 1, revision: 1 };
  const rows = ['a', 'b', 'c'].map((commentId) => ({ label: '', instruction: '', review: { commentId, revision: 1 } }));
  // `c` is still open and `stranger` was never sent, so only `a` and `b` count. `b` has no
  // revisions in `reviewCompletion`, which makes it `superseded`.
  const block = JSON.stringify({ a: 'done', b: 'done', c: 'open', stranger: 'done' });
  const id = send('hello', {
    ...script(`grep -q '<vantora-review>' && echo 'Fixed. <vantora-review>${block}</vantora-review>'`),
    sent: { rows, words: '' } as never,
    reviewCompletion: { projectId: 'p', comments: { a: revisions, c: revisions } },
  });
  const { message, reviewCompletions, reviewResults } = await ended(id);
  expect([message, Object.keys(reviewResults!), reviewCompletions]).toEqual([
    'Fixed.',
    ['a', 'b'],
    { b: 'superseded' },
  ]);
});

test('a run that came with a project resolves no comment in the person’s name', () => {
  const logged = { id: 'a', status: 'done', startedAt: 1, reviewCompletion: { projectId: 'p', comments: {} } };
  // The last argument tells whether the run took place on this computer; only then does the
  // restored job keep its `reviewCompletion`.
  expect([true, false].map((ranHere) => 'reviewCompletion' in restoreJob(logged, '/film', ranHere)!)).toEqual([
    true,
    false,
  ]);
});

test('a file of Codex tells only of the chat that its first line names', async () => {
  const file = join((await openJobs()).project, 'chat.jsonl');
  // The file opens with an empty line and holds a broken one, and neither may keep the entry after
  // them from being found.
  await writeFile(file, '\n{"type":"session_meta","payload":{"id":"one"}}\nhalf\n{"type":"compacted"}\n');
  const has = (id: string, kind: string, at = file) => codexSessionHas(at, id, ({ type }) => type === kind);
  const found = [has('one', 'compacted'), has('one', 'other'), has('two', 'compacted'), has('one', '', `${file}-gone`)];
  // False means that the chat is the right one but has no such entry. Null means that the file
  // cannot tell: it names another chat, or it is gone.
  expect(await Promise.all(found)).toEqual([true, false, null, null]);
});
