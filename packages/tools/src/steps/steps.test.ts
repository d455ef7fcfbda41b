/*
 * Puts the step functions to work on a real project folder in the system's temporary directory,
 * while the commands they would start are played by small fakes. Links, renames and reads
 * therefore happen on disk, and a test can look at what was left there. A fake `run` gets the
 * argument list of a command, and where it makes output it takes the place for it from the last
 * argument. Videos, processes and checks are faked too, so that the counting, grouping and path
 * rules around them can be tested alone.
 */
import { toolsLiveOf } from './toolsLive.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import type { ProcessRow } from '@vantora/system/process/processTable.ts';
import { mkdir, mkdtemp, readdir, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createCommandRuns } from '../check/commandRuns.ts';
import { captureStep, checkStep, projectStep, renderStep, snapshotStep } from './filmSteps.ts';
import { prepareMedia } from './prepareMedia.ts';
import type { Step, StepParts } from './stepArguments.ts';

const page = (body = '') =>
  `<div data-composition-id="film" data-width="160" data-height="90" data-duration="1">${body}</div>`;

/**
 * Made anew before each test and removed after it. The path is resolved first because the
 * temporary directory may itself be reached through a link, as on macOS, and the tests compare
 * whole paths.
 */
let project: string;
beforeEach(async () => {
  project = await realpath(await mkdtemp(join(tmpdir(), 'vna-step-')));
  await mkdir(join(project, 'inner'));
  await writeFile(join(project, 'inner/index.html'), page());
});
afterEach(() => rm(project, { recursive: true }));

/**
 * The cast lets a step carry just the fields that these tests need. Its signal is never aborted,
 * and `onProgress` is a spy, so a test can read what was told.
 */
function stepOf(step: string, ...args: string[]) {
  const progress = { signal: new AbortController().signal, onProgress: vi.fn(), onStage() {} };
  return { step, args, cwd: project, job: { projectPath: project }, ...progress } as unknown as Step;
}

test.each([
  { work: renderStep, args: ['render', 'inner'], link: 'inner/renders/inner.mp4' },
  { work: renderStep, args: ['render', 'inner', '--format', 'webm'], link: 'inner/renders/inner.webm' },
  { work: snapshotStep, args: ['snapshot', 'inner', '--at', '0', '-o', 'stills'], link: 'stills/frame-0s.png' },
])('the app does not write through a link that an agent left at $link', async ({ work, args, link }) => {
  await mkdir(dirname(join(project, link)), { recursive: true });
  // The link leads to the running Node binary, a file that surely exists outside the project, so
  // the link is not a dangling one.
  await symlink(process.execPath, join(project, link));
  const run = vi.fn();
  const parts = { commands: { run } } as unknown as StepParts;
  await expect(work(parts, stepOf(args[0]!, ...args.slice(1)))).rejects.toMatchObject({ why: 'outside' });
  // The refusal must come before the command starts; refusing afterwards would be too late for a
  // command that writes by itself.
  expect(run).not.toHaveBeenCalled();
});

test.each([
  { link: 'renders/a.mp4', to: 'a.mp4', isPlaced: true },
  { link: 'renders', to: '', isPlaced: false },
])('nor through one that it puts at $link while the film is rendered', async ({ link, to, isPlaced }) => {
  const outside = await mkdtemp(join(tmpdir(), 'vna-outside-'));
  onTestFinished(() => rm(outside, { recursive: true }));
  await writeFile(join(outside, 'a.mp4'), 'precious');
  // Plays the renderer and, in the same moment, the agent: the link appears after the step has
  // looked at its arguments and before the finished film is put in place. A check made just at the
  // start would miss it.
  async function run(args: string[]) {
    await rm(join(project, link), { recursive: true, force: true });
    await mkdir(dirname(join(project, link)), { recursive: true });
    await symlink(join(outside, to), join(project, link));
    const output = args.at(-1)!.replace('--output=', '');
    await writeFile(output, 'film');
    return { stdout: output, stderr: '', code: 0 };
  }
  // Apart from `run`, the command functions are the real ones, since putting the output in its
  // place is what is tested here.
  const commands = { ...createCommandRuns({ unplaced: join(outside, 'data') } as never), run };
  const rendering = renderStep({ commands } as unknown as StepParts, stepOf('render', '-o', 'renders/a.mp4'));
  // Success and failure both become one string, the output or the error's text, so the same
  // expectations serve both rows.
  const told = await rendering.then(({ stdout }) => stdout, String);
  expect(await readFile(join(outside, 'a.mp4'), 'utf8')).toBe('precious');
  expect(told).toContain(isPlaced ? join(project, link) : 'goes through a link');
  // A link at the file's own place is replaced by the film, and its target keeps "precious". Where
  // the folder `renders` is the link, nothing is placed, and reading through it finds the outside
  // file unchanged.
  expect(await readFile(join(project, 'renders/a.mp4'), 'utf8')).toBe(isPlaced ? 'film' : 'precious');
});

test.each([
  { work: captureStep, args: ['capture', 'example.com', '-o', 'made'], swaps: false },
  { work: captureStep, args: ['capture', 'example.com', '-o', 'made'], swaps: true },
  { work: snapshotStep, args: ['snapshot', 'inner', '--at', '0', '-o', 'made'], swaps: false },
  { work: snapshotStep, args: ['snapshot', 'inner', '--at', '0', '-o', 'made'], swaps: true },
])('$args.0 adds to its folder, unless that has become a link: $swaps', async ({ work, args, swaps }) => {
  const outside = await mkdtemp(join(tmpdir(), 'vna-outside-'));
  onTestFinished(() => rm(outside, { recursive: true }));
  const made = join(project, 'made');
  // Both folders start with the same note, so an added file shows up in either, and a lost note
  // would too.
  for (const folder of [made, join(outside, 'own')]) {
    await mkdir(folder);
    await writeFile(join(folder, 'notes.txt'), '');
  }
  async function run(given: string[]) {
    // The swap happens while the command runs, when the folder has already been accepted as a real
    // one.
    if (swaps) await rm(made, { recursive: true }).then(() => symlink(join(outside, 'own'), made));
    const output = given.at(-1)!.replace('--output=', '');
    await mkdir(output, { recursive: true });
    await writeFile(join(output, 'frame-0s.png'), '');
    return { stdout: output, stderr: '', code: 0 };
  }
  const commands = { ...createCommandRuns({ unplaced: join(outside, 'data') } as never), run };
  const working = work({ commands } as unknown as StepParts, stepOf(args[0]!, ...args.slice(1)));
  const told = await working.then(({ stdout }) => stdout, String);
  // After a swap `made` is read through the link, so a lone notes.txt proves that nothing was
  // added outside. The names are sorted because `readdir` promises no order.
  expect((await readdir(made)).toSorted()).toEqual(swaps ? ['notes.txt'] : ['frame-0s.png', 'notes.txt']);
  expect(told).toContain(swaps ? 'goes through a link' : made);
});

test('a step without a folder of its own gets the project first, and no path outside it', async () => {
  // The fake answers with its own arguments, which makes the exact command line, order included,
  // visible in `stdout`.
  const run = async (args: string[]) => ({ stdout: args.join(' '), stderr: '', code: 0 });
  const ask = (...args: string[]) =>
    projectStep({ commands: { run } } as unknown as StepParts, stepOf('media-treatment', ...args));
  expect((await ask('--json', '--file', 'a.html')).stdout).toBe(
    `media-treatment --project=${project} --json --file=${join(project, 'a.html')}`,
  );
  expect((await ask('--project', 'inner')).stdout).toBe(`media-treatment --project=${join(project, 'inner')}`);
  // The step's working folder is the project, so ".." names the folder just above it.
  for (const option of ['--project', '--file'])
    await expect(ask(option, '..')).rejects.toMatchObject({ why: 'outside' });
});

test('a film is rendered with the values that its agent has written for it, and with no file of the person', async () => {
  const run = vi.fn(async (_args: string[]) => ({ stdout: '', stderr: '', code: 1 }));
  // The film's own folder is handed to the work without being made, as the fake command writes
  // nothing into it.
  const commands = { run, withOwnFolder: (work: (folder: string) => unknown) => work(join(project, 'own')) };
  const ask = (file: string) =>
    renderStep({ commands } as unknown as StepParts, stepOf('render', 'inner', '--variables', file));
  await ask('values.json');
  expect(run.mock.lastCall?.[0]).toContain(`--variables=${join(project, 'values.json')}`);
  await expect(ask('/etc/values.json')).rejects.toMatchObject({ why: 'outside' });
});

test('copies of the videos of all scenes are made, and when the time is up it is told how many', async () => {
  const scene = '<div data-composition-id="inner" data-composition-src="scene.html"></div>';
  await writeFile(
    join(project, 'index.html'),
    page(`<video src="a.mov"></video><video src="gone.mov"></video>${scene}`),
  );
  // This video can be found only by following the scene's `data-composition-src` out of
  // index.html.
  await writeFile(join(project, 'scene.html'), page('<video src="b.mov"></video>'));
  const facts = { video: { codec: 'prores' }, containers: ['mov'], audio: null } as unknown as MediaFacts;
  // `late` is the time limit, apart from the step's own signal, which stays unaborted.
  const [late, step] = [new AbortController(), stepOf('check')];
  const preparer = {
    // A video without facts is left out of the count: three are named, gone.mov has none, so two
    // copies remain.
    factsOf: async (_project: string, path: string) => (path === 'gone.mov' ? null : facts),
    async copyOf(_project: string, path: string, _variant: string, signal: AbortSignal) {
      // Time runs out within the second copy. a.mov must have been asked for before it, or its
      // copy would fail as well and the count would be 0 of 2.
      if (path === 'b.mov') late.abort();
      signal.throwIfAborted();
      return path;
    },
  };
  await expect(prepareMedia(preparer, project, step, late.signal)).rejects.toThrow(
    'vantora check --prepare-media: still preparing, 1 of 2 copies are done.',
  );
  expect(step.onProgress).toHaveBeenCalledExactlyOnceWith('copies: 1 of 2 done\n');
});

test.skipIf(process.platform === 'win32')("an agent's tools are the groups below it, not its own", async () => {
  // Process 8 shares the agent's group 7, while 9, a grandchild, leads a group of its own and so
  // counts as a tool. Without row 9 the answer turns to false.
  const rows = [
    { pid: 7, parent: 1, group: 7 },
    { pid: 8, parent: 7, group: 7 },
    { pid: 9, parent: 8, group: 9 },
  ] as ProcessRow[];
  expect(await toolsLiveOf(7, async () => rows)).toBe(true);
  expect(await toolsLiveOf(7, async () => rows.slice(0, 2))).toBe(false);
  // A list that cannot be read gives undefined, not false: unknown is kept apart from idle. The
  // calls are awaited one by one because an unfinished answer for the same agent number is shared.
  expect(await toolsLiveOf(7, () => Promise.reject(new Error('no list')))).toBeUndefined();
});

// Paths are read from the folder where the agent stands, but the page is told relative to its
// film. From `compositions`, card.html becomes compositions/card.html; with ../inner given,
// index.html belongs to that film and stays as it is.
test.each([
  { from: 'compositions', args: ['-c', 'card.html'], film: '', page: 'compositions/card.html' },
  { from: '', args: ['-c', 'compositions/card.html'], film: '', page: 'compositions/card.html' },
  { from: 'inner', args: [], film: 'inner', page: undefined },
  { from: 'compositions', args: ['../inner', '-c', 'index.html'], film: 'inner', page: 'index.html' },
])('in "$from", "check $args" is about $page of "$film"', async ({ from, args, film, page: checked }) => {
  await mkdir(join(project, 'compositions'));
  // One answer without findings serves the linter, the check and the mark alike.
  const found = { ok: true, lint: { findings: [] }, findings: [] };
  const parts = {
    lint: async () => found,
    commands: { check: vi.fn(async () => found) },
    checks: { mark: vi.fn(async () => found) },
  };
  const step = { ...stepOf('check', ...args), cwd: join(project, from) };
  await checkStep(parts as unknown as Parameters<typeof checkStep>[0], step);
  // The options may be missing altogether, which counts as no page.
  const [folder, , options] = parts.commands.check.mock.calls[0] as unknown as [string, unknown, { page?: string }?];
  expect([folder, options?.page]).toEqual([join(project, film), checked]);
  // What stood there before the turn is told apart in each film that the turn is about.
  expect(parts.checks.mark.mock.calls.map((call) => (call as unknown[])[2])).toEqual(film ? [] : [checked]);
});
