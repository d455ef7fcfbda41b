/*
 * Checks traces, secret hiding, judgement records and usage figures against projects opened with
 * openJobs, by reading back what reached the disk or the report listeners. The run tests send a
 * job, hand lines to its watch, end the job and then the recorder, and look at the result only
 * after that, since records are written behind the calls. The sample key and token are planted in
 * output and variables, and the expectations want [secret] in their place.
 */
import { startChild } from '@vantora/system/process/startChild.ts';
import { hearReports, type ReportRecord } from '@vantora/system/reports/record.ts';
import { mkdir, readdir, readFile, stat, symlink, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

import { endAsk } from '../foldEvent.ts';
import { openJobs } from '../jobs.testkit.ts';
import { askPerson } from '../runApproval.ts';
import { recordsOf } from '../sessions/sessionFiles.ts';
import { filmFailureKind } from '../usage/downloadFailures.ts';
import { createRunTelemetry } from '../usage/runTelemetry.ts';
import { judgementRecorder, timeJudgementCall } from './judgementCalls.ts';
import { sessionJudgements } from './judgementLog.ts';
import { createRunSecrets } from './runSecrets.ts';
import { createRunTraces } from './runTraces.ts';
import { createStreamHider, hideSecrets } from './secrets.ts';
import { traceChild } from './traceChild.ts';
import { TRACE_DIR } from './traceFolder.ts';
import { openTrace } from './traceWriter.ts';

/**
 * The quotes make the key read differently inside a JSON line, as sk-\"quoted\"-12345, so hiding
 * has to find the escaped form as well as the plain one.
 */
const [key, token] = ['sk-"quoted"-12345', 'the-token-of-this-run'];
/**
 * inlinePicture in traceWriter.ts wants 64 more base64 characters after the opening ones. These
 * 208 bytes give 280 in all, so the picture is moved out of its line.
 */
const picture = Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), Buffer.alloc(200)]).toString('base64');

/**
 * Returns the path of the trace folder, which need not exist: with record false nothing has made
 * it.
 */
async function traceOneRun(record: boolean) {
  const { end, project, send, table } = await openJobs();
  const traces = createRunTraces({
    policy: async () => ({ record, upload: false }),
    appVersion: '1.0.0',
    envOf: async () => ({ HOME: project }),
    secretsOf: () => [key, token],
    figuresOf: () => ({ summary: {} }),
  });
  table.onEvent(({ job }) => traces.follow(job));
  const job = send();
  const watch = await traces.watch(job, { bin: 'claude', args: ['--print'], prompt: 'Do it' });
  watch?.line(JSON.stringify({ said: `${key} ${token}`, data: picture }));
  // Neither chunk holds the whole key, so the pieces must be joined before they are hidden; the
  // single err record expected below depends on it.
  watch?.stderr(key.slice(0, 6));
  watch?.stderr(key.slice(6));
  await watch?.end();
  await end(job);
  await traces.end();
  return join(project, TRACE_DIR);
}

test('a turn leaves one private trace without secrets, its pictures beside it; switched off, none', async () => {
  const folder = await traceOneRun(true);
  // The picture folder ID sorts before ID.jsonl, because a string comes before a longer one that
  // begins with it.
  const [pictures, name] = (await readdir(folder)).toSorted();
  expect((await stat(join(folder, name!))).mode & 0o777).toBe(0o600);
  // toMatchObject compares the length of an array too, so a fifth record would fail here.
  expect(recordsOf(await readFile(join(folder, name!), 'utf8'))).toMatchObject([
    { k: 'start', prompt: 'Do it', args: ['--print'] },
    { k: 'line', s: 'out', text: expect.stringMatching(/^\{"said":"\[secret] \[secret]","data":\{"sha256"/) as string },
    { k: 'line', s: 'err', text: '[secret]' },
    { k: 'exit', status: 'done' },
  ]);
  expect(await readdir(join(folder, pictures!))).toHaveLength(1);
  await expect(readdir(await traceOneRun(false))).rejects.toThrow('ENOENT');
});

// With 30 letters the first piece holds the whole token and the first letter of the key; with 1
// each secret is spread over as many lines as it has letters. The words the-tail start as the
// token does and must still come through whole.
test.each([1, 3, 7, 30])('a secret that is said %i letters at a time cannot be put together again', (size) => {
  const hide = createStreamHider(() => [key, token]);
  const pieces = `Use ${token} or ${key}, not the-tail.`.match(new RegExp(`.{1,${size}}`, 'g'))!;
  // A ping without text follows each delta, so the hider has to remember an unfinished secret
  // across lines that add nothing to it.
  const lines = pieces.flatMap((text) => [{ type: 'delta', delta: { text } }, { type: 'ping' }]);
  const kept = lines.map((line) => JSON.parse(hide(JSON.stringify(line))) as (typeof lines)[number]);
  // Up to five characters of a secret may stand before its mark, and the mark may be repeated.
  expect(kept.map(({ delta }) => delta?.text).join('')).toMatch(
    /^Use .{0,5}(\[secret])+ or .{0,5}(\[secret])+, not the-tail\.$/,
  );
});

test('a job’s secrets are its secret answers too, and the tokens that it has met; also where a text breaks off', async () => {
  const { send, table } = await openJobs();
  const [secrets, job] = [createRunSecrets(), send()];
  // The second value is the path of the running program. It stays readable in the expectation
  // below, although it was added beside the key.
  secrets.addKeys({ SOME_API_KEY: key, SOME_CREDENTIALS: process.execPath });
  secrets.holdTokens('process', [token]);
  // Has to come while the token is held: the job has then met it, and it stays hidden for this job
  // after dropTokens.
  secrets.of(job);
  secrets.dropTokens('process');
  const item = { header: '', question: '', options: [], multiple: false, other: true };
  // Not awaited, since the answer comes only from endAsk below. No await lies between the two, so
  // the ask must be in job.own.asks as soon as this call returns.
  void askPerson(table, job.id, {
    items: [
      { ...item, id: 'pin', secret: true },
      { ...item, id: 'town', secret: false },
    ],
  });
  secrets.follow(job);
  endAsk(job, job.own.asks[0]!.requestId, { pin: ['4711'], town: ['Holm'] });
  // The last piece is only the first nine characters of the key, cut off by the end of the text,
  // and is hidden all the same. Holm stays, as its question was not marked secret.
  expect(hideSecrets(`${process.execPath} Holm 4711 ${token} ${key.slice(0, 9)}`, secrets.of(job))).toBe(
    `${process.execPath} Holm [secret] [secret] [secret]`,
  );
});

test('a trace that grows too long still ends, old ones go, and none is written through a link', async () => {
  const { project } = await openJobs();
  const folder = join(project, TRACE_DIR);
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, 'old.jsonl'), '');
  // Dates the file to 1970, far beyond the 14 days that pruneTraces allows, so opening the next
  // trace removes it.
  await utimes(join(folder, 'old.jsonl'), 0, 0);
  const trace = (await openTrace(project, 'new', { mostBytes: 100 }))!;
  // The first record takes about 34 bytes. The second passes the limit of 100 and is replaced by
  // the truncated mark, the third is dropped, and exit is still written.
  for (const text of ['short', 'x'.repeat(100), 'lost']) trace.writeText({ k: 'line', text });
  await trace.close({});
  expect(recordsOf(await readFile(trace.file, 'utf8')).map(({ k }) => k)).toEqual(['line', 'truncated', 'exit']);
  expect(await readdir(folder)).toEqual(['new.jsonl']);

  const { project: received } = await openJobs();
  // The second project's trace folder now leads into the first one, so making the file fails and
  // openTrace answers with undefined instead of throwing.
  await symlink(join(project, '.vantora'), join(received, '.vantora'));
  expect(await openTrace(received, 'astray')).toBeUndefined();
});

test('the trace of a single question names the variables and holds none of their secrets', async () => {
  const { project } = await openJobs();
  // The child prints the variable's value, so the key really passes through its stdout and must be
  // caught there; the start record lists only the variable's name.
  const [bin, args, env] = [process.execPath, ['-p', 'process.env.SOME_API_KEY'], { SOME_API_KEY: key }];
  await traceChild(startChild(bin, args, { env }), { project, id: 'one', engine: 'claude', bin, args, env });
  expect(recordsOf(await readFile(join(project, TRACE_DIR, 'one.jsonl'), 'utf8'))).toMatchObject([
    { k: 'start', envKeys: ['SOME_API_KEY'] },
    { k: 'line', text: '[secret]' },
    { k: 'exit', code: 0 },
  ]);
});

test('a failed download is told in fixed words', () => {
  // The outer error gives the reason and the innermost cause gives the code, so both ends of the
  // chain are needed to arrive at dns.
  expect(filmFailureKind({ reason: 'film-offline', cause: { cause: { code: 'ENOTFOUND' } } })).toBe('dns');
  // A path alone would make this local; the known code comes first.
  expect(filmFailureKind({ cause: { code: 'ENOSPC', path: '/private' } })).toBe('no_space');
});

function eventsFromNow(): ReportRecord[] {
  const heard: ReportRecord[] = [];
  onTestFinished(hearReports((record) => heard.push(record)));
  // Emptied in place rather than replaced, because the listener goes on pushing to this same
  // array.
  heard.length = 0;
  return heard;
}

test('the figures of a run tell its start and its end once each, and nothing of the person’s', async () => {
  const { end, project, send, table } = await openJobs();
  const heard = eventsFromNow();
  const telemetry = createRunTelemetry({
    find: table.find,
    appSkills: async () => [],
    readCpu: async () => ({}),
  });
  table.onEvent(({ job }) => telemetry.follow(job));
  await mkdir(join(project, 'podcast'));
  const job = send({ instruction: 'My private wish', engine: 'codex' });
  const watch = telemetry.watch(job);
  watch.line(JSON.stringify({ type: 'turn.completed', usage: { input_tokens: 7, output_tokens: 3 } }));
  // The reason comes before the denial and shares its id; the two must end up in one agent_blocked
  // event.
  watch.event({ type: 'denial-reason', id: 'call', reason: 'sandbox' });
  watch.event({ type: 'denied', id: 'call', command: 'export VNA_TOOL_CONTEXT=private' });
  await end(job, { message: 'A private answer' });
  // Published once more after its end, the job must still give a single desktop_run_finished.
  table.publish(job);
  const failing = send({ engine: 'codex' });
  telemetry.watch(failing);
  await end(failing, { status: 'failed' });
  await telemetry.end();
  const fieldsOf = (name: string) =>
    heard.flatMap((one) => (one.kind === 'event' && one.name === name ? one.fields : []));
  expect(fieldsOf('desktop_run_started')).toMatchObject([{ run_id: job.runId }, {}]);
  expect(fieldsOf('desktop_run_finished')).toMatchObject([{ run_id: job.runId, llm_output_tokens: 3 }]);
  expect(fieldsOf('desktop_run_failed')).toMatchObject([{ last_tool: 'unseen', folder_gone: false }]);
  // toEqual allows no further field, so the command itself cannot slip in beside the flag drawn
  // from it.
  expect(fieldsOf('desktop.agent_blocked')).toEqual([{ tool: 'Bash', reason: 'sandbox', tool_context_export: true }]);
  expect(JSON.stringify(heard)).not.toMatch(/private|vna-jobs/);
});

test.each([
  { why: 'an answer', status: 200, text: '{}', kept: [{ ok: true, mode: 'plan', questions: 2 }] },
  {
    why: 'a blocked one',
    status: 451,
    text: '{"error":{"code":"content_policy_blocked"}}',
    kept: [{ failure: 'blocked' }],
  },
  { why: 'recording is switched off meanwhile', status: 200, text: '{}', stops: true, kept: [] },
])('a judgement call is kept for its session: $why', async ({ kept, status, stops, text }) => {
  const { project } = await openJobs();
  let isRecording = true;
  const recorder = judgementRecorder({
    isRecording: async () => isRecording,
    runOf: () => ({ sessionId: 'session' }),
    moderationStarted() {},
    epochs: () => ({ usage: 0, trace: 0 }),
  });
  const place = { projectPath: project, jobId: 'job' };
  // Resolves once the recorder's own promise has settled, also when nothing is kept; reading the
  // session earlier could miss the record.
  await new Promise((written) => {
    const onJudgement = () => {
      const record = recorder(place);
      return (judgement: Parameters<typeof record>[0]) => record(judgement).then(written);
    };
    const call = { route: 'decisions', body: '{"questions":{"a":1,"b":2}}', place, onJudgement } as const;
    void timeJudgementCall({ ...call, signal: new AbortController().signal }, async (paidBy) => {
      paidBy('plan');
      // Switched while the call is under way, so the recorder has to ask isRecording after the
      // answer and not rely on what held at the start.
      isRecording = !stops;
      return { status, text, headers: new Headers() };
    });
  });
  expect(await sessionJudgements(project, 'session')).toMatchObject(kept);
  expect(await sessionJudgements(project, 'another')).toEqual([]);
});
