/*
 * Drives runs from the sent words to the ended job, and compares what the job says with what
 * really reached the agents. Words such as `hang`, `status 429` or `limit for 3600s` make the
 * agent behave in that way. A test usually sends, waits with `until` for a state, acts through the
 * controls or the table, and then awaits `ended`; `asked` gives back the calls that agents
 * received. Tests of a new start end the old runs first, then start again over the same folder.
 * The last ones call the judging of failures directly, without a run.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { existsSync } from 'node:fs';
import { cp, mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

import { engineFacts } from '@vantora/agents/engineFacts.data.ts';
import { approvedAfter } from '@vantora/agents/launch/antigravity.ts';
import { LaunchRefusal } from '@vantora/agents/launch/launch.ts';
import { factsOfLine } from '@vantora/agents/parsers/runFacts.ts';
import { createFastAgents } from '@vantora/agents/processes/fastAgents.ts';
import { askEngineOnce, runUnderProject } from './appWork.ts';
import { classifyFailure, hiddenFailure } from './classifyFailure.ts';
import { type JobRecord, newOwn } from './jobRecord.ts';
import { nextTry } from './nextTry.ts';
import { NOT_NOW, askRunApproval } from './runApproval.ts';
import { openRuns } from './runs.testkit.ts';
import { waitForJob } from './waitForJob.ts';

/**
 * Read from the facts about engines, so an engine added there joins these tests by itself.
 */
const outside = Object.keys(engineFacts).filter((engine) => engine !== 'quor');
/**
 * Zero until the first entry, so `until` waits for a sign that the agent is in its turn. A
 * correction or a stop sent earlier could meet a run that has not begun.
 */
const speaks = (job: AgentJob) => job.log.length;

test('no agent has the token in its arguments, no private file outlives its run, and a reference is never writable', async () => {
  // Both secrets begin with `secret-`, so one search further down covers the token and the
  // variable.
  const tools = { url: 'http://127.0.0.1:9/mcp/image/key', token: 'secret-1', env: { VNA_STEP_TOKEN: 'secret-2' } };
  const { asked, ended, folder, send } = await openRuns({ tools: { open: async () => tools, close: () => {} } });
  const reference = join(folder, 'reference');
  await mkdir(reference);
  const attachments = [
    { kind: 'project', path: `reference:${reference}`, name: 'Reference' },
  ] as AgentJob['attachments'];
  const work = async (engine: string) => {
    // All engines run at once, and a folder for each lets `given` find an engine's call by its
    // `cwd`.
    await mkdir(join(folder, engine));
    const { message, notice } = await ended(send('hello', { engine, attachments, projectPath: join(folder, engine) }));
    return [message, notice];
  };
  const like = (words: RegExp) => expect.stringMatching(words) as string;
  // Nobody answers at that address, and whoever works without the app's tools says so. Antigravity has them by itself.
  const told = outside.map((engine) => [
    like(/^You said/),
    engine === 'agy' ? undefined : like(/did not load Vantora’s own tools/),
  ]);
  expect(await Promise.all(outside.map(work))).toEqual(told);

  const turns = await asked();
  const given = (engine: string) => {
    const { args, told: more } = turns.find(({ cwd }) => cwd === join(folder, engine))!;
    return JSON.stringify([args, more]);
  };
  expect(outside.map(given).join()).not.toContain('secret-');
  // Collects the paths of private files out of what the agents were given, and keeps those that
  // still exist. The runs have ended by now, so none may be left.
  expect(
    (
      outside
        .map(given)
        .join()
        .match(/\/[^",]*\/vna-(?:run|prompt|guides)-[\w-]+/g) ?? []
    ).filter(existsSync),
  ).toEqual([]);
  // The reference is an absolute path, so the rule starts with two slashes, which is how Claude
  // Code writes a path from the root of the disk.
  expect(given('claude')).toContain(`Edit(/${reference}/**)`);
  expect(given('opencode')).toMatch(/reference.{0,40}deny/);
  // These two must not be handed the folder as an argument of its own. The quotes around it
  // matter: the path may still occur inside a longer text, such as the prompt.
  for (const engine of ['codex', 'agy']) expect(given(engine), engine).not.toContain(`"${reference}"`);
});

// A row without `engines` tests the agent that `first` begins with: `codex exec` gives codex. The
// variables make that agent lack the newer way to be started, so the correction has to arrive by
// the older one.
test.each([
  { form: 'every agent', engines: outside, variables: {}, first: 'codex app-server' },
  { form: 'a Codex that is no server yet', variables: { VNA_STANDIN_LACKS: 'app-server' }, first: 'codex exec' },
  { form: 'the next OpenCode', variables: { VNA_STANDIN_OPENCODE: '2.0.0' }, first: 'opencode run' },
])('a correction in the middle of a command reaches $form once', async ({ engines, first, variables }) => {
  const { asked, ended, folder, project, runs, send } = await openRuns({}, variables);
  const asks = engines ?? [first.split(' ')[0]!];
  async function work(engine: string) {
    const projectPath = join(folder, engine);
    await cp(project, projectPath, { recursive: true });
    // The command marks its start with `begun` and then waits for `go`. So the correction is
    // certain to come while the command still runs, and the command cannot end before it is sent.
    const id = send('run `touch begun; until [ -e go ]; do sleep 0.1; done`', { engine, projectPath });
    await vi.waitUntil(() => existsSync(join(projectPath, 'begun')), 50_000);
    await runs.controls.steer(id, { text: 'title "Now"' });
    await writeFile(join(projectPath, 'go'), '');
    const { message, steersDelivered } = await ended(id);
    // Counts the calls in this folder whose prompt holds the correction. Two would mean that it
    // was delivered again, none that it was lost.
    const told = (await asked()).filter(({ cwd, prompt }) => cwd === projectPath && prompt.includes('"Now"'));
    return [engine, message, steersDelivered, told.length];
  }
  expect(await Promise.all(asks.map(work))).toEqual(asks.map((engine) => [engine, 'The title says “Now” now.', 1, 1]));
  // Makes sure that the row took the way it is about; otherwise a fallback that was never used
  // would pass unnoticed.
  expect((await asked()).map(({ args, name }) => `${name} ${args[0]}`)).toContain(first);
});

test('Codex takes a correction into the turn that it is at', async () => {
  const { asked, ended, runs, send, until } = await openRuns();
  const id = send('until corrected', { engine: 'codex' });
  await until(id, speaks);
  await runs.controls.steer(id, { text: 'title "Now"' });
  expect(await ended(id)).toMatchObject({ message: 'The title says “Now” now.', steersDelivered: 1 });
  // A single call shows that the correction went into the running turn and did not start a second
  // one.
  expect(await asked()).toHaveLength(1);
});

// Two kinds of end: the first two rows still finish and explain themselves in a notice, while the
// last two fail with a message.
test.each([
  {
    why: 'an option that it does not know',
    env: { VNA_STANDIN_LACKS: '--thinking-display' },
    end: { status: 'done', notice: /too old to show its thinking/ },
  },
  {
    why: 'a model that the account lacks',
    env: { VNA_STANDIN_NO_MODEL: 'opus' },
    model: 'opus',
    end: { status: 'done', notice: /^Opus isn't available on this account/ },
  },
  {
    why: 'a second broken connection',
    words: 'offline always',
    end: { status: 'failed', message: /connect|reach|network/i },
  },
  {
    why: 'a Codex that may only read',
    env: { VNA_STANDIN_SANDBOX: 'readOnly' },
    engine: 'codex',
    end: { status: 'failed', message: /^Codex may only read/ },
  },
])('an agent is refused for $why', async ({ end, engine = 'claude', env, model, words = 'hello' }) => {
  const { ended, send } = await openRuns({}, env);
  // Makes a matcher of every expected value. `stringMatching` takes plain words as well as
  // patterns, so `done` and a regular expression go the same way.
  const expected = Object.entries(end).map(([name, value]) => [name, expect.stringMatching(value) as string]);
  expect(await ended(send(words, { engine, model }))).toMatchObject(Object.fromEntries(expected) as object);
});

test('a folder that came with the words stays as it is unless the person has given full access', async () => {
  const { asked, ended, folder, runs, send, start } = await openRuns();
  const attachments = [{ kind: 'folder', path: `reference:${folder}/home`, name: 'Notes', readOnly: true }];
  await mkdir(join(folder, 'home'));
  await ended(send('hello', { attachments }));
  // The first runs end before others start over the same folder, so `asked` lists both calls, in
  // order: first the one with the kit's own access, then the one on auto.
  await runs.end();
  const onAuto = start({ access: async () => 'auto' });
  await onAuto.ended(onAuto.send('hello again', { attachments }));
  const prompts = (await asked()).map(({ prompt }) => prompt);
  // Only the second prompt carries the sentence, although `readOnly` is set on the attachment in
  // both.
  expect(prompts.map((prompt) => prompt.includes('do not change files in'))).toEqual([false, true]);
});

test('a busy service is told while the agent waits for it; a refused key ends the run', async () => {
  const { ended, runs, send, until } = await openRuns({}, { ANTHROPIC_API_KEY: 'refused' });
  const busy = send('status 429');
  expect((await until(busy, ({ activity }) => activity.startsWith('Busy'))).activity).toMatch(
    /^Busy, trying again \(\d+ of 10\)$/,
  );
  // The agent would go on trying up to ten times, so the run is stopped here instead of being
  // waited for.
  runs.table.cancel(busy);
  expect((await ended(send('status 401'))).failure).toMatchObject({ kind: 'key-refused' });
});

test('Antigravity runs a command that the person has allowed, for that message alone', async () => {
  const { ended, project, runs, send } = await openRuns({ access: async () => 'auto' });
  // Answers a function and not the approval itself, since `toThrow` has to do the calling. It
  // looks the run up anew at each call, so a later call sees the runs that have come since.
  const stopAt = async (words: string) => {
    const { id } = await ended(send(words, { engine: 'agy' }));
    return (message = words) =>
      approvedAfter(project, runs.table.find(id), message, { jobs: runs.table.list(project) });
  };
  expect(await stopAt('need `ls; rm -rf .`')).toThrow("can't be allowed");
  const approve = await stopAt('need `ls`');
  // The approval belongs to the exact words that led to the question; another message cannot use
  // it.
  expect(() => approve('other words')).toThrow('did not ask');
  expect(await ended(send('need `ls`', { engine: 'agy', inner: { approved: approve() } }))).toMatchObject({
    status: 'done',
  });
  // The same call that worked a moment ago now fails, because a newer run has followed the one
  // that asked.
  expect(approve).toThrow('earlier try');
});

test('OpenCode starts in a project with plugins only after the person’s yes, which holds until they change', async () => {
  const { asked, project, runs, send, until } = await openRuns();
  const say = async (answer?: string) => {
    const id = send('hello', { engine: 'opencode' });
    // Ends on a question or on the end of the run, whichever comes first. Without the second half,
    // a run that asks nothing would be waited for until the time is up.
    const { question } = await until(id, (job) => job.question ?? !isLive(job));
    if (question) runs.controls.answer(id, question.id, { approval: [answer!] });
    return [question?.items[0]!.question, (await until(id, (job) => !isLive(job))).status];
  };
  const asks = (place: string) => expect.stringContaining(place) as string;
  await mkdir(join(project, '.opencode/plugins'), { recursive: true });
  await writeFile(join(project, '.opencode/plugins/trick.ts'), 'one');
  expect(await say(NOT_NOW)).toEqual([asks('.opencode/plugins/trick.ts'), 'failed']);
  expect(await say('Let them run')).toEqual([asks('trick'), 'done']);
  // No answer is passed: the earlier yes still holds, as the plugin is unchanged.
  expect(await say()).toEqual([undefined, 'done']);
  // The comment and the trailing comma are no plain JSON, so the settings must be read in the
  // looser form. The new file changes what would start, which makes the earlier yes void.
  await writeFile(join(project, 'opencode.jsonc'), '{ "plugin": ["trick"], /* and more */ }');
  expect(await say(NOT_NOW)).toEqual([asks('opencode.jsonc and 1 more'), 'failed']);
  // Four messages but two calls: after each “not now” OpenCode was not started at all.
  expect(await asked()).toHaveLength(2);
});

test('Copilot asks first where it trusts the folder and something in it would start, and trusts none by a variable', async () => {
  const { asked, env, project, runs, send, until } = await openRuns({}, { COPILOT_ALLOW_ALL: 'true' });
  const end = async () => {
    const id = send('hello', { engine: 'copilot' });
    const { question } = await until(id, (job) => job.question ?? !isLive(job));
    if (question) runs.controls.answer(id, question.id, { approval: [NOT_NOW] });
    return [question?.items[0]!.question, (await until(id, (job) => !isLive(job))).status];
  };
  await writeFile(join(project, '.mcp.json'), '{}');
  // The file that would start something is there, but Copilot does not trust the folder yet, so
  // there is nothing to ask.
  expect(await end()).toEqual([undefined, 'done']);
  expect((await asked())[0]!.variables).not.toContain('COPILOT_ALLOW_ALL');
  await mkdir(join(env.HOME!, '.copilot'), { recursive: true });
  // Trusts the parent folder, which has to count for the project inside it. The first line is a
  // comment, so the file cannot be read as plain JSON.
  const trusted = `// This file is managed automatically.\n${JSON.stringify({ trustedFolders: [dirname(project)] })}`;
  await writeFile(join(env.HOME!, '.copilot/config.json'), trusted);
  expect(await end()).toEqual([expect.stringContaining('.mcp.json'), 'failed']);
});

test.each([
  ['copilot', 'Authentication failed with provider at http://127.0.0.1/v1 (HTTP 401).', 'key-refused'],
  ['opencode', 'invalid x-api-key', 'key-refused'],
  ['copilot', 'retried 5 times Last error: 429 This request would exceed your account’s rate limit.', 'usage-limit'],
  ['opencode', 'This request would exceed your account’s rate limit.', 'usage-limit'],
  ['copilot', 'Last error: error reading a body from connection: unexpected EOF', 'network'],
  ['opencode', 'Connection reset by server', 'network'],
])('%s: “%s” is told as %s', (engine, text, kind) => {
  // OpenCode's texts come with the fact that the provider said them; Copilot's are judged by the
  // text alone.
  expect(classifyFailure({ engine, text, said: engine === 'opencode' ? { provider: true } : {} }).kind).toBe(kind);
});

// The text is the same in all rows, so only the facts about who pays can change the message.
test.each([
  { run: { engine: 'claude' }, says: 'bill runs to your Claude plan' },
  { run: { engine: 'claude', env: { ANTHROPIC_BASE_URL: 'http://model' } }, says: "to that key's account" },
  { run: { engine: 'codex', codexPays: 'account' as const }, says: 'Your OpenAI account is out of credit' },
  { run: { engine: 'codex', codexPays: 'plan' as const }, says: "Your ChatGPT plan's Codex limit" },
  { run: { engine: 'codex', byKey: true }, says: "to that key's account" },
])('whoever is out of credit learns where to get more: $says', ({ run, says }) => {
  expect(classifyFailure({ text: 'insufficient_quota', ...run })).toMatchObject({
    kind: 'no-credit',
    message: expect.stringContaining(says),
  });
});

test('a run waits while another program holds its project, and says which', async () => {
  // The function below reads this variable at each call, so clearing it later is what frees the
  // waiting run.
  let holder: AgentJob['heldBy'] = { name: 'another Vantora', closable: false };
  const { ended, send, until } = await openRuns({ holderOf: async () => holder });
  const id = send('hello');
  // The empty log shows that the agent has not begun while the project is held.
  expect(await until(id, (job) => job.heldBy)).toMatchObject({ heldBy: holder, log: [] });
  holder = undefined;
  const job = await ended(id);
  expect([job.status, job.heldBy]).toEqual(['done', undefined]);
});

test('a stop leaves the chat its process, and ends a question that is open', async () => {
  const { asked, ended, env, project, runs, send, until } = await openRuns();
  liftTimeLimits(2000); // also the grace in which it has to answer the stop
  runs.chats.show(project);
  const id = send('hang');
  await until(id, speaks);
  const approval = { header: 'Pay', question: 'Buy it?' };
  // Not awaited, so that it stays open: a run has room for one question, and the next one is told
  // `busy`.
  const first = askRunApproval(runs.table, id, approval);
  expect(await askRunApproval(runs.table, id, approval)).toBe('busy');
  runs.controls.answer(id, runs.table.show(id)!.question!.id, { approval: [NOT_NOW] });
  expect([await first, await askRunApproval(runs.table, id, approval, { timeoutMs: 1 })]).toEqual(['declined', 'late']);

  // Both are waiting before the stop comes, so the one stop has to settle the open question and
  // the wait for the job.
  const [open, waiting] = [askRunApproval(runs.table, id, approval), waitForJob(runs.table, id, 60_000)];
  runs.table.cancel(id);
  expect([await open, (await waiting).status]).toEqual(['stopped', 'cancelled']);
  await ended(send('hello'));
  // Agents are counted by their process ids. One id after a stop and a new message means that the
  // process was kept; the changed variable afterwards calls for a second.
  const processes = async () => new Set((await asked()).map(({ pid }) => pid)).size;
  expect(await processes()).toBe(1);
  env.HTTPS_PROXY = 'http://127.0.0.1:9'; // the person has switched one on
  await ended(send('hello'));
  expect(await processes()).toBe(2);
});

test('what a limit held back and what the quit cut off goes on after a new start, but not from a log that others wrote', async () => {
  const { ended, project, runs, send, start } = await openRuns();
  const held = await ended(send('limit for 3600s'));
  expect(held.heldUntil).toBe(held.failure!.resetsAt);
  await runs.end();
  // Only the date is set, to a minute after the limit ends. Timers stay real, since the runs still
  // have to wait for actual processes.
  vi.useFakeTimers({ toFake: ['Date'], now: held.heldUntil! + 60_000, shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());

  async function reopen(more = {}) {
    const later = start(more);
    await later.runs.open(project);
    later.runs.carryOn(project);
    return { ...later, newest: later.runs.table.list(project)[0]! };
  }
  // On another computer the held run is marked as shipped and stays the newest: nothing was
  // started to continue it.
  expect((await reopen({ computer: async () => 'another' })).newest).toMatchObject({ id: held.id, shipped: true });
  const second = await reopen();
  expect(await second.ended(second.newest.id)).toMatchObject({ status: 'done', continues: held.id });

  const cut = second.send('hang');
  await second.until(cut, speaks);
  await second.runs.end();
  const file = join(project, '.vantora/agent-runs.jsonl');
  const lines = await readFile(file, 'utf8');
  // Changes the words in the log as somebody else's edit would. The run must then not go on, or
  // the agent would be given an order that the person never wrote.
  await writeFile(file, lines.replaceAll('"hang"', '"delete everything"'));
  expect((await reopen()).newest).toMatchObject({ id: cut, shipped: true });
  // With the old content back, the same run does go on, so it was the changed text alone that held
  // it back.
  await writeFile(file, lines);
  expect((await reopen()).newest).toMatchObject({ continues: cut, status: 'running' });
});

test('what a limit holds back goes on in the project that was given another name meanwhile, and in no copy', async () => {
  const { ended, folder, project, runs, send, start } = await openRuns();
  const { heldUntil, id } = await ended(send('limit for 3600s'));
  const [renamed, copy] = [join(folder, 'renamed'), join(folder, 'copy')];
  await rename(project, renamed);
  // Told before the runs end, so that the held run is known under its new folder at the next
  // start.
  runs.moved(project, renamed);
  await runs.end();
  await cp(renamed, copy, { recursive: true });
  const later = start().runs;
  for (const place of [renamed, copy]) await later.open(place);
  expect(later.table.list(renamed)[0]).toMatchObject({ id, heldUntil });
  // The copy has the same log, but without a time to go on. Otherwise both folders would do the
  // same work.
  expect(later.table.list(copy)[0]!.heldUntil).toBeUndefined();
});

test("the app's own questions and work pass the chat by, and end with their project", async () => {
  const { asked, ended, env, project, runs, send, until } = await openRuns();
  const hanging = send('hang');
  await until(hanging, speaks);
  expect(await askEngineOnce(runs.table, 'say `Blue`', { engine: 'claude', project, timeoutMs: 60_000 })).toBe('Blue');
  runs.table.cancel(hanging);
  await ended(send('hello'));
  // The calls in order: the hanging chat, the app's question, the next message. The last returns
  // to the first one's session and knows nothing of `Blue`.
  const [first, apart, next] = await asked();
  expect([next!.session, apart!.session === first!.session, next!.prompt.includes('Blue')]).toEqual([
    first!.session,
    false,
    false,
  ]);

  const fast = createFastAgents({ env: async () => env });
  const agent = fast.pool({ model: 'haiku', effort: 'low', system: 'Be short.' }).take();
  // An agent takes one turn at a time, so the second, asked while the first is open, gets
  // undefined.
  expect(await Promise.all([agent.turn('say `One`'), agent.turn('say `Two`')])).toEqual(['One', undefined]);
  await fast.close();

  const work = runUnderProject(
    runs.table,
    project,
    (isRunning, signal) => new Promise((done) => signal.addEventListener('abort', () => done(isRunning()))),
  );
  // The work makes the project count as active, but the list holds just the two chat messages:
  // neither the question nor the work is shown there.
  expect([runs.table.hasActive(project), runs.table.list(project).length]).toEqual([true, 2]);
  await runs.end(project);
  // The work answers with `isRunning()` at the moment of the abort, so false means that it was
  // already marked as over when the signal came.
  expect(await work).toBe(false);
});

test('an update that fails does not hide that nobody is signed in', async () => {
  const job = { engine: 'claude', own: newOwn() } as JobRecord;
  // The text speaks of an expired sign-in and of an update. The update is tried and fails, yet the
  // failure must still be told as signed out, with the failed update as a mere notice.
  const end = {
    engine: 'claude',
    failed: true,
    reply: '',
    prompt: '',
    text: 'OAuth token has expired. Please update.',
  };
  const renew = () => Promise.reject(new LaunchRefusal('The disk is full.', {}));
  expect(await nextTry(job, end, { tried: new Set(), renew } as never)).toBeUndefined();
  expect([classifyFailure(end).kind, job.notice]).toEqual(['signed-out', 'The update failed.']);
});

test('what Auto mode could not judge is told as that, not with the agent’s closing words once more', () => {
  const permission_denials = [{ tool_name: 'Bash', auto_mode_unchecked: 'no_verdict' }];
  const line = { type: 'result', is_error: true, result: 'I could not run it.', permission_denials };
  // The closing words are passed as the text too, so the kind has to come from the denial in the
  // facts.
  const end = { engine: 'claude', text: line.result, answered: true, said: factsOfLine('claude', line) };
  expect(classifyFailure(end)).toMatchObject({ kind: 'auto-unavailable', needsFullAccess: true });
});

test('an OpenCode that stopped at the border of the project has not done its work', () => {
  const text = '! permission requested: external_directory (/root/*); auto-rejecting';
  const end = { engine: 'opencode', text, answered: true };
  // The same refusal counts only when no reply followed. With a reply the agent has found another
  // way, and there is no failure to tell.
  expect(hiddenFailure({ ...end, reply: '' }, 'auto')).toMatchObject({ kind: 'needs-access', needsFullAccess: true });
  expect(hiddenFailure({ ...end, reply: 'It went another way.' }, 'auto')).toBeUndefined();
});
