/*
 * Plays the command's side of an app step against the serving side, both in this process and
 * meeting in a temporary folder. A test usually serves that folder with its own perform function,
 * asks through runAppStep, then checks the exit code, the text gathered in said and what is left
 * in the folder. Others drive the gate and the tool runner directly, or play one side by hand with
 * plain files. Work is often held open on purpose, so a test must see the awaited state before it
 * releases, stops or removes anything.
 */
import { createStepGate } from '@vantora/tools/steps/stepGate.ts';
import { runCommand } from '@vantora/tools/steps/runCommand.ts';
import { withToolEvents } from '@vantora/tools/steps/toolEvents.ts';
import { serveStepFolder } from '@vantora/tools/steps/stepFolder.ts';
import { stepFolderVariable, stepTokenVariable, type StepRequest } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runAppStep } from './appStep.ts';

let base: string;
let said: string;
const folder = () => join(base, 'run');
// The folder itself is not made here, only its parent: serving or the test has to create it.
beforeEach(async () => {
  base = await mkdtemp(join(tmpdir(), 'vna-steps-'));
  said = '';
  for (const stream of [process.stdout, process.stderr])
    vi.spyOn(stream, 'write').mockImplementation((text) => Boolean((said += String(text))));
});
afterEach(async () => {
  vi.restoreAllMocks();
  await rm(base, { recursive: true, force: true });
});

/**
 * The environment holds these two variables alone, so no tool context goes along with the request.
 */
const ask = (step: 'check' | 'snapshot', token = 'right') =>
  runAppStep(step, ['--json'], { [stepFolderVariable]: folder(), [stepTokenVariable]: token });

test('the app answers each request once, in its turn, and only with the run’s token', async () => {
  const asked: StepRequest[] = [];
  let finish = () => {};
  const stop = await serveStepFolder({
    folder: folder(),
    token: 'right',
    gate: createStepGate(),
    async perform(request) {
      asked.push(request);
      // Only the first request hangs, until finish is called, which leaves time for the second to
      // queue behind it.
      if (asked.length === 1) await new Promise<void>((settle) => (finish = settle));
      // The code also proves the order: with the second still held back, the first ends at 1 - 1 =
      // 0, and the second then gets 2 - 1 = 1.
      return { stdout: `${request.step} done\n`, stderr: '', code: asked.length - 1 };
    },
  });
  const first = ask('check');
  await vi.waitFor(() => expect(asked).toHaveLength(1), { timeout: 30_000 });
  const second = ask('snapshot');
  await vi.waitFor(() => expect(said).toContain('snapshot: waiting for check to finish.'), { timeout: 30_000 });
  finish();
  expect([await first, await second]).toEqual([0, 1]);
  // Two parts after the split mean that the words were printed exactly once.
  for (const words of ['check done', 'snapshot done']) expect(said.split(words)).toHaveLength(2);
  const told = { args: ['--json'], cwd: process.cwd() };
  expect(asked).toMatchObject([
    { step: 'check', ...told },
    { step: 'snapshot', ...told },
  ]);
  // A wrong token ends in exit code 1, and perform is never reached, so the count stays at two.
  expect(await ask('check', 'wrong')).toBe(1);
  expect(asked).toHaveLength(2);
  expect(await readdir(folder())).toEqual([]);
  await stop();
});

test('whoever waits when the run ends goes away, and leaves nothing', async () => {
  const stop = await serveStepFolder({
    folder: folder(),
    token: 'right',
    gate: createStepGate(),
    // Settles only through the abort, so the step is surely still running when the serving stops.
    perform: (_request, { signal }) =>
      new Promise((_settle, fail) => signal.addEventListener('abort', () => fail(signal.reason as Error))),
  });
  const waiting = ask('check');
  // The names are joined with commas, so this matches only when the sign of life is the single
  // file left, which means that the request has been taken.
  await vi.waitFor(async () => expect((await readdir(folder())).join()).toMatch(/^[^,]+alive$/), { timeout: 30_000 });
  await stop();
  expect(await waiting).toBe(1);
  expect([said, existsSync(folder())]).toEqual([expect.stringContaining('the run that asked has ended'), false]);
});

test('what the tool prints reaches the agent once, and its events the file that the agent named', async () => {
  // Prints one line on each stream and then writes to the events path that it finds in its own
  // environment, not in the agent's.
  const script = `console.error('Drawing'); console.log('film.mp4');
    require('node:fs').writeFileSync(JSON.parse(process.env.VNA_TOOL_CONTEXT).capabilities.events.transport.path, '{}\\n');`;
  const stop = await serveStepFolder({
    folder: folder(),
    token: 'right',
    gate: createStepGate(),
    perform: ({ toolContext }, progress) =>
      withToolEvents(toolContext, progress.signal, async (env) => {
        // Runs the script with the Node that runs the tests, and with the environment that
        // withToolEvents hands over.
        const command = { program: process.execPath, args: ['-e', script], env };
        return {
          ...(await runCommand({
            ...progress,
            name: 'vantora render',
            command,
            limits: { quietMs: 60_000, runMs: 60_000 },
          })),
          code: 0,
        };
      }),
  });
  const path = join(base, 'events');
  const context = JSON.stringify({
    version: 1,
    capabilities: { events: { transport: { type: 'ndjson-file', path } } },
  });
  await runAppStep('render', [], {
    [stepFolderVariable]: folder(),
    [stepTokenVariable]: 'right',
    VNA_TOOL_CONTEXT: context,
  });
  // The order tells the route. An answer's stdout is written before the rest of its stderr, so
  // 'Drawing' can stand first only because it was relayed as progress, and it is not printed again
  // afterwards.
  expect([said, await readFile(path, 'utf8'), await readdir(folder())]).toEqual(['Drawing\nfilm.mp4\n', '{}\n', []]);
  await stop();
}, 60_000);

test('a step that tells of nothing itself is one event of the caller’s file', async () => {
  const path = join(base, 'events');
  const stop = await serveStepFolder({
    folder: folder(),
    token: 'right',
    gate: createStepGate(),
    // The answer names no tool events, so runAppStep notes the command itself, with its exit code.
    perform: async () => ({ stdout: '', stderr: '', code: 2 }),
  });
  await runAppStep('check', [], {
    [stepFolderVariable]: folder(),
    [stepTokenVariable]: 'right',
    VNA_TOOL_CONTEXT: JSON.stringify({
      version: 1,
      capabilities: { events: { transport: { type: 'ndjson-file', path } } },
    }),
  });
  expect(JSON.parse(await readFile(path, 'utf8'))).toMatchObject({ type: 'command', command: 'check', code: 2 });
  await stop();
});

test('a step that gets no turn is told who holds it up, and a silent tool is stopped', async () => {
  const gate = createStepGate(1);
  // The stage given here comes back in the refusal below as 'running at browser'.
  const asked = { signal: new AbortController().signal, stage: () => 'browser', tellQueue() {} };
  let finish = () => {};
  const held = new Promise<void>((settle) => (finish = settle));
  const first = gate.pass({ ...asked, step: 'check' }, () => held);
  // The first pass is still held at this point, so the second is refused without its work having
  // begun.
  await expect(gate.pass({ ...asked, step: 'snapshot' }, () => held)).rejects.toThrow(
    /^snapshot: not started, check is still running at browser for \d+ s\./,
  );
  // Released only after the refusal has been seen; otherwise the second step could get its turn.
  finish();
  await first;

  // The interval keeps the process alive without a word, so the quiet limit of 6 ms is reached
  // long before the run limit of 60,000 ms.
  const command = { program: process.execPath, args: ['-e', 'setInterval(() => {}, 1000)'], env: {} };
  await expect(
    runCommand({ ...asked, name: 'vantora check', command, limits: { quietMs: 6, runMs: 60_000 } }),
  ).rejects.toThrow('minutes and was stopped.\nIt had printed nothing.');
}, 60_000);

test('a turn that is stopped ends its step and the one that waits, though its agent lives on', async () => {
  const [person, begun] = [new AbortController(), [] as string[]];
  const stop = await serveStepFolder({
    folder: folder(),
    token: 'right',
    gate: createStepGate(),
    // This signal belongs to the turn, apart from stop, so both steps have to end while the folder
    // is still served.
    turn: () => ({ agent: 'claude', stopped: person.signal }),
    perform({ step }, { signal }) {
      begun.push(step);
      return new Promise((_settle, fail) => signal.addEventListener('abort', () => fail(signal.reason as Error)));
    },
  });
  const first = ask('check');
  await vi.waitUntil(() => begun.length, { timeout: 30_000 });
  const second = ask('snapshot');
  await vi.waitUntil(() => said.includes('waiting for check'), { timeout: 30_000 });
  person.abort();
  // Both commands answer 1, and begun holds only the check: the waiting snapshot did not start
  // when the turn was stopped.
  expect([await first, await second, begun]).toEqual([1, 1, ['check']]);
  await stop();
}, 90_000);

test('when the shell that asked is gone, its step is stopped and nobody is answered', async () => {
  let working: AbortSignal | undefined;
  const stop = await serveStepFolder({
    folder: folder(),
    token: 'right',
    gate: createStepGate(),
    perform: (_request, { signal }) =>
      new Promise((_settle, fail) => (working = signal).addEventListener('abort', () => fail(signal.reason as Error))),
  });
  // Plays the asking shell by hand, with 'a' as the id, so that nothing renews the sign of life or
  // removes files for it.
  const [alive, request] = [join(folder(), 'a.alive'), join(base, 'request')];
  await Promise.all([
    writeFile(alive, ''),
    writeFile(request, JSON.stringify({ token: 'right', step: 'check', args: [], cwd: base })),
  ]);
  // The request is written elsewhere and moved in last, so it appears whole and with its sign of
  // life already there.
  await rename(request, join(folder(), 'a.request.json'));
  await vi.waitUntil(() => working, { timeout: 30_000 });
  // Without this file the serving side takes the shell for gone.
  await rm(alive);
  await vi.waitUntil(() => working!.aborted, { timeout: 30_000 });
  // Empty means that no answer was left for a shell that cannot fetch it.
  expect(await readdir(folder())).toEqual([]);
  await stop();
}, 90_000);

test('a command whose step the app has left does not wait for an answer', async () => {
  // Nobody serves this folder; the test takes the app's part.
  await mkdir(folder());
  // Runs without a pause up to its first wait, so the sign of life is already written when the
  // next line looks for it.
  const waiting = ask('check');
  const alive = (await readdir(folder())).find((name) => name.endsWith('.alive'))!;
  await rm(join(folder(), alive));
  expect([await waiting, said]).toEqual([1, 'check: the app lost sight of this command. Run it again.\n']);
});
