/*
 * Sends requests through the whole run machinery and checks what comes of them: the job's record,
 * the changed page, the prompts and the processes. Each test opens runs of its own with openRuns,
 * sends words that decide how the agent behaves, such as "hang" or "crash", and waits with ended
 * or until. What the agents were given is read back through asked. Tests of a restart call start
 * for a second set of runs and open the project there, which brings the logged jobs back.
 */
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { listProcesses, treeOf } from '@vantora/system/process/processTable.ts';
import { existsSync } from 'node:fs';
import { appendFile, cp, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { engineFacts } from '@vantora/agents/engineFacts.data.ts';
import { readJobLog } from './jobLog.ts';
import { openRuns } from './runs.testkit.ts';

test('a request becomes steps, words and a changed file', async () => {
  const { ended, page, send } = await openRuns();
  const id = send('make the title red');
  const job = await ended(id);
  expect(job).toMatchObject({
    status: 'done',
    message: 'The title is red now.',
    context: { tokens: 1500, window: 200_000 },
  });
  // Each entry is reduced to its kind and its text or file, with '' for one that has neither, as
  // the write here. The order counts as well.
  expect(
    job.log.map((entry) => [entry.kind, 'text' in entry ? entry.text : 'file' in entry ? entry.file : '']),
  ).toEqual([
    ['thinking', 'Looking at the project first.'],
    ['text', 'I change the heading.'],
    ['step', 'index.html'],
    ['write', ''],
    ['text', 'The title is red now.'],
  ]);
  expect(await page()).toContain('<h1 style="color: red"');
});

test('every other agent does the same, and goes on with its conversation', async () => {
  const { asked, ended, folder, project, send } = await openRuns();
  // Every agent works in a copy of its own, so that all can run side by side without changing the
  // same index.html, and their turns can be told apart by cwd.
  const work = async (engine: string) => {
    const own = join(folder, engine);
    await cp(project, own, { recursive: true });
    const job = await ended(send('make the title red', { engine, projectPath: own }));
    const failed = await ended(send('fail', { engine, projectPath: own }));
    const steps = job.log.filter((entry) => entry.kind === 'step').map(({ file, target }) => file ?? target);
    const isRed = (await readFile(join(own, 'index.html'), 'utf8')).includes('<h1 style="color: red"');
    const turns = (await asked()).filter(({ cwd }) => cwd === own);
    // The turn for the title and the failing one after it share a session when the agent went on
    // with its conversation.
    const goesOn = turns[0]!.session === turns[1]!.session;
    return { engine, isRed, said: job.message, steps, failed: failed.message, goesOn };
  };
  // The names come from engineFacts, so an agent that is added there is tried here without a
  // change to the test.
  const engines = Object.keys(engineFacts).filter((engine) => engine !== 'claude' && engine !== 'quor');
  const all = { isRed: true, said: 'The title is red now.', failed: 'I could not do that.' };
  expect(await Promise.all(engines.map(work))).toEqual(
    engines.map((engine) => {
      const tells = engine !== 'openclaw'; // it sums up its calls, and knows no earlier turns
      return { engine, ...all, goesOn: tells, steps: [tells ? 'index.html' : '1 calls: Edit'] };
    }),
  );
});

test('the answer to a question reaches the agent, a wrong one does not', async () => {
  const { ended, page, runs, send, until } = await openRuns();
  const id = send('ask me');
  const { question } = await until(id, (job) => job.status === 'awaiting-permission');
  const [item] = question!.items;
  const answer = (...words: string[]) => runs.controls.answer(id, question!.id, { [item!.id]: words });
  // The calls run from left to right, and their order matters: two words and no word are refused
  // and leave the question open, the first single word is taken, and the same word again comes too
  // late.
  expect([answer('Warm', 'Cold'), answer(), answer('Warm'), answer('Warm')]).toEqual([false, false, true, false]);
  const job = await ended(id);
  expect(job).toMatchObject({ status: 'done', message: 'It is Warm now.', asked: [{ label: 'Look', answer: 'Warm' }] });
  expect(await page()).toContain('>Warm<');
});

test('a stop ends whatever the agent started, and only then the next request begins', async () => {
  const { asked, ended, runs, send, until } = await openRuns();
  const first = send('be stubborn');
  const second = send('make the title blue');
  await until(first, (job) => job.log.length);
  const { pid } = (await asked())[0]!;
  const tree = async () => treeOf(pid, await listProcesses()).length;
  // The agent must have started others before the stop, or the count of 0 further down would say
  // nothing about them.
  await expect.poll(tree).toBeGreaterThanOrEqual(3);
  expect(runs.table.show(second)).toMatchObject({ status: 'queued', queuePlace: 1 });
  // The first call already marks the job as cancelled, so the second finds nothing to stop.
  expect([runs.table.cancel(first), runs.table.cancel(first)]).toEqual([true, false]);
  expect(runs.table.show(first)).toMatchObject({ status: 'cancelled', failure: { message: 'Stopped.' } });
  // The first request shows as cancelled at once, yet its processes may still be ending, and until
  // they have, the second must wait.
  expect(runs.table.show(second)!.status).toBe('queued');
  await until(second, (job) => job.status === 'running');
  // Counted as soon as the second request runs: had it begun too early, some of the first one's
  // processes would still be listed.
  expect(await tree()).toBe(0);
  expect((await ended(second)).status).toBe('done');
});

test('a chat goes on in one process while it is shown, and by its conversation when it is not', async () => {
  const { asked, ended, project, runs, send } = await openRuns();
  // While the chat is shown its process stays between turns, which is why the first two turns have
  // the same pid.
  runs.chats.show(project);
  await ended(send('one'));
  await ended(send('two'));
  // This ends the process but not the conversation: the third turn has a new pid, the same session
  // and --resume among its arguments.
  await runs.chats.close(project);
  await ended(send('three'));
  const turns = await asked();
  expect(new Set(turns.map(({ session }) => session)).size).toBe(1);
  expect(turns[1]!.pid).toBe(turns[0]!.pid);
  expect(turns[2]!.pid).not.toBe(turns[0]!.pid);
  expect(turns[2]!.args).toContain('--resume');
});

test('corrections reach a waiting request, a working agent and a turn begun anew exactly once', async () => {
  const { asked, ended, runs, send, until } = await openRuns();
  const working = send('until corrected');
  const waiting = send('make the title red');
  await until(working, (job) => job.log.length);
  // steer answers with the id of the request that takes the correction. Here it is the same id,
  // for a request that waits as for one at work.
  expect(await runs.controls.steer(waiting, { text: 'title "Later"' })).toBe(waiting);
  expect(await runs.controls.steer(working, { text: 'title "Now"' })).toBe(working);
  expect(await ended(working)).toMatchObject({ message: 'The title says “Now” now.', steersDelivered: 1 });
  expect(await ended(waiting)).toMatchObject({ message: 'The title says “Later” now.' });
  // Two requests made two turns, so neither correction began a turn of its own.
  expect(await asked()).toHaveLength(2);

  // This one is corrected as soon as it runs, without waiting for its first log entry, so the
  // words may come while the agent is still starting and must be kept until its turn can take
  // them.
  const starting = send('until corrected');
  await until(starting, ({ status }) => status === 'running');
  expect(await runs.controls.steer(starting, { text: 'title "Early"' })).toBe(starting);
  expect(await ended(starting)).toMatchObject({ message: 'The title says “Early” now.', steersDelivered: 1 });

  const broken = send('hang');
  await until(broken, (job) => job.log.length);
  // A restart cancels the hanging job and goes on in a new one. The two point at each other, by
  // steersCarriedBy and by continues.
  const next = await runs.controls.steer(broken, { text: 'title "Anew"', mode: 'restart' });
  expect(await ended(broken)).toMatchObject({ status: 'cancelled', steersCarriedBy: next });
  expect(await ended(next!)).toMatchObject({
    status: 'done',
    continues: broken,
    message: 'The title says “Anew” now.',
  });
});

test('a copy of a film has a conversation of its own with the agent', async () => {
  const { asked, ended, folder, project, runs, send, start } = await openRuns();
  await ended(send('hello', { engine: 'codex' }));
  // end settles once the log is written, so the copy made next takes the finished log along, with
  // the session of the original in it.
  await runs.end();
  const copy = join(folder, 'copy');
  await cp(project, copy, { recursive: true });
  const later = start();
  // The copy goes first, while the original's session is still there to be taken by mistake.
  // Restoring clears the session of a run that belongs to the original, so the copy begins anew.
  for (const projectPath of [copy, project]) {
    await later.runs.open(projectPath);
    await later.ended(later.send('hello', { engine: 'codex', projectPath }));
  }
  const [first, inCopy, next] = (await asked()).map(({ session }) => session);
  expect([inCopy === first, next === first]).toEqual([false, true]);
});

test('an agent hears what was said to another, and again when it has lost its conversation', async () => {
  const { asked, ended, folder, send } = await openRuns();
  await ended(send('make the title red', { engine: 'codex' }));
  const second = await ended(send('title "Next"'));
  expect(second.notice).toBe('Picked up the conversation from Codex.');
  // Without this folder the agent's conversation cannot be picked up again, so the next prompt has
  // to tell what was said.
  await rm(join(folder, 'memory'), { recursive: true });
  expect(await ended(send('title "Last"'))).toMatchObject({ status: 'done', message: 'The title says “Last” now.' });
  const prompts = (await asked()).map(({ prompt }) => prompt);
  expect(prompts[1]).toContain('The person: make the title red\n\nCodex: The title is red now.');
  // These are the agent's own earlier words, which it would not have to be told if its
  // conversation had gone on.
  expect(prompts[2]).toContain('Claude Code: The title says “Next” now.');
});

test('any program can be an agent: it reads the request and answers in words', async () => {
  // cat gives back what it reads, so the job's message shows what the program was given.
  const program = { id: 'own-echo', label: 'Echo', command: 'cat', args: [] };
  // What follows from an earlier request names it alone.
  const ownProgram = async (id: string) => (id === program.id ? program : undefined);
  const { ended, send } = await openRuns({ ownProgram });
  const job = await ended(send('say this', { engine: program.id }));
  expect(job).toMatchObject({ status: 'done', message: expect.stringMatching(/^say this/) as string });
  // ownProgram answers undefined for this id, as for a program that the person has removed, and
  // the run ends with words about it.
  const gone = await ended(send('say this', { engine: 'own-gone' }));
  expect(gone.failure?.message).toContain('not in your list any more');
  const mute = { id: 'own-mute', label: 'My agent', command: 'false', args: [] };
  // false exits with code 1 and says nothing, so the label is what the message can go by. The
  // program comes along in inner, as ownProgram does not know it.
  const failed = await ended(send('say this', { engine: mute.id, inner: { program: mute } }));
  expect(failed.failure?.message).toMatch(/^My agent stopped/);
});

test('a broken connection is tried once more', async () => {
  const { ended, send } = await openRuns();
  // The flag is on the very job that was sent, so the second try belongs to the same request.
  expect(await ended(send('offline once'))).toMatchObject({ status: 'done', retried: true });
});

test("the app's tools answer to the run alone, and its token is seen nowhere", async () => {
  // Each HTTP request gets a server and transport of its own. Without a sessionIdGenerator the
  // transport keeps no session, so nothing has to last between requests.
  const server = createServer((request, response) => {
    const mcp = new McpServer({ name: 'tools', version: '1' });
    mcp.registerTool('paint', {}, async () => ({ content: [{ type: 'text', text: 'Painted.' }] }));
    const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
    // A call without the token ends here, so "Painted." in an agent's message proves that the
    // token reached the tools.
    if (request.headers.authorization !== 'Bearer secret-1') return void response.writeHead(401).end();
    void mcp.connect(transport).then(() => transport.handleRequest(request, response));
  });
  // Port 0 lets the system choose a free port, which address() can tell only once the server
  // listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const tools = { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, token: 'secret-1' };
  const { asked, ended, send } = await openRuns({ tools: { open: async () => tools, close: () => {} } });
  for (const engine of ['claude', 'codex']) {
    expect(await ended(send('call paint', { engine }))).toMatchObject({
      message: expect.stringContaining('Painted.') as string,
    });
  }
  server.close();
  const turns = await asked();
  // Other programs can read command lines in the process table, so the token must not stand in
  // one.
  expect(JSON.stringify(turns.map(({ args }) => args))).not.toContain('secret-1');
  expect(turns[0]!.variables).not.toContain('VNA_RUN_TOKEN');
  // The argument after --mcp-config is the path of a file, which must be gone once the run has
  // ended.
  expect(existsSync(turns[0]!.args[turns[0]!.args.indexOf('--mcp-config') + 1]!)).toBe(false);
});

test('an agent that fails says why, nothing stays open, and the next request works', async () => {
  const { ended, send } = await openRuns();
  const scenes = ['crash', 'signed out', 'reach the limit', 'fail', 'hello'];
  // All are sent at once, and Promise.all keeps their order, so each result meets its own line
  // below. "hello" comes last, behind four requests that fail.
  const jobs = await Promise.all(scenes.map((scene) => ended(send(scene))));
  expect(jobs.map(({ failure, status }) => failure ?? status)).toMatchObject([
    { kind: 'failed', message: expect.stringContaining('stopped in the middle') as string },
    { kind: 'signed-out', signIn: 'claude auth login' },
    { kind: 'usage-limit', resetsAt: 1_893_456_000_000 },
    { kind: 'failed', message: 'I could not do that.' },
    'done',
  ]);
});

test('after a crash the request is there, with the conversation it had begun; one that was taken back is not', async () => {
  const { project, runs, send, start, until } = await openRuns();
  const id = send('hang');
  const waiting = send('wait');
  runs.table.unqueue(send('never mind'));
  await until(id, (job) => job.log.length);
  // The second start knows just what is on disk, so the session has to be in the log before it.
  await expect.poll(async () => (await readJobLog(project)).jobs.some(({ sessionId }) => sessionId)).toBe(true);
  // The first runs are not ended before this, as in a crash, so nothing has marked the hanging job
  // as closed.
  const later = start();
  await later.runs.open(project);
  // The newest comes first. The one that never began is simply cancelled, while the one at work is
  // marked as cut off and keeps its session.
  expect(later.runs.table.list(project)).toMatchObject([
    { id: waiting, status: 'cancelled', failure: { message: 'Vantora was closed before this was finished.' } },
    { id, status: 'cancelled', cutOff: true, sessionId: expect.any(String) as string },
  ]);
  // The number of the one that was taken back is not given again.
  expect(later.runs.table.find(later.send('wait'))?.number).toBe(4);
});

test('ended runs are there after a new start, also when a line of their log is damaged', async () => {
  const { asked, ended, project, runs, send, start, until } = await openRuns();
  const done = await ended(send('make the title red'));
  const hanging = send('hang');
  await until(hanging, (job) => job.log.length);
  await runs.end();
  // Two kinds of damage: a complete line that is no job, and a half line without an end, as a
  // broken write leaves it.
  await appendFile(join(project, '.vantora/agent-runs.jsonl'), '{"id": 5}\n{"half": ');
  const later = start();
  await later.runs.open(project);
  const [cut, whole] = later.runs.table.list(project);
  expect(cut).toMatchObject({ id: hanging, status: 'cancelled', cutOff: true });
  // Compared with the record from before the restart, so the way through the log must not change
  // it.
  expect(whole).toEqual(done);
  await later.ended(later.send('go on'));
  expect((await asked()).at(-1)!.args).toContain('--resume');
});
