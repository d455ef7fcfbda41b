/*
 * Runs installs, updates and the tools folder of agents against small shell scripts that play the
 * installers, npm and the agents themselves. Each test gets a new home, writes the programs it
 * needs there and points PATH or an installer variable at them. The Windows and Mac cases run on
 * any system, because the platform is handed in and outside programs are either replaced or only
 * written as files. Results are read from return values, from files the scripts leave behind, or
 * from the table of processes.
 */
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { mkdtemp, readdir, readFile, realpath, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { repository } from '@vantora/runs/runs.testkit.ts';
import { createEngineList } from '../checks/engineList.ts';
import { createAgentEnvironment } from '../environment/agentEnvironment.ts';
import { prepareAgentCli } from '../environment/toolsFolder.ts';
import { listModels } from '../models/listModels.ts';
import { createAgentSetup } from './agentSetup.ts';
import { createAgentUpdates } from './agentUpdates.ts';
import { finishInstall } from './finishInstall.ts';

let home: string;
beforeEach(() => liftTimeLimits());
// The blank in the folder's name is on purpose: a path that goes unquoted into a shell command
// would fall apart in these tests.
beforeEach(async () => void (home = await mkdtemp(join(tmpdir(), 'vna home '))));
afterEach(() => rm(home, { recursive: true, force: true }));

/**
 * Stands in for askProgram: whatever is asked, the program ends with this code and prints nothing.
 */
const answers = (code: number) => async () => ({ code, stdout: '', stderr: '', text: '' }) as never;

test('a Claude Code that is too old is updated before a run, but not under another one', async () => {
  const env = {
    HOME: home,
    SHELL: '/bin/sh',
    PATH: process.env.PATH,
    VNA_STANDIN_VERSION: '1.0.0',
    VNA_STANDIN_INSTALL_SECONDS: '0',
  };
  await runFile(join(repository, 'dev/agent/installers/claude'), [], { env });
  const environment = createAgentEnvironment({
    env: { ...env, PATH: `${home}/.local/bin:${dirname(process.execPath)}:/usr/bin:/bin` },
    home,
  });
  const updates = createAgentUpdates({
    environment,
    engines: createEngineList({ environment, ownEngines: async () => [] }),
  });
  // Counts as a run in progress, which the update has to wait for until release is called.
  const release = await updates.use('claude');
  const notices: unknown[] = [];
  // push returns the new length, so release is called at the first notice and not at later ones.
  // If the update did not announce its waiting first, the run would never be released.
  const raised = updates.raise('claude', (words) => notices.push(words) === 1 && release());
  expect(await raised).toEqual({ version: '9.9.9' });
  expect(notices).toEqual([
    'Updating Claude Code after your other video finishes…',
    'Updating Claude Code…',
    'Updated Claude Code.',
  ]);
});

test('an update that failed leaves the command that renews the copy there is, not one that brings a second', async () => {
  const program = join(home, 'lib/node_modules/@anthropic-ai/claude-code/cli');
  await writeWhole(program, '#!/bin/sh\necho 1.0.0\n', { mode: 0o755 });
  // This npm fails at everything with a word that stands for a missing connection, which is why
  // 'offline' is expected below.
  await writeWhole(join(home, 'bin/npm'), '#!/bin/sh\necho ENOTFOUND\nexit 1\n', { mode: 0o755 });
  // The link leads into lib/node_modules, and from that real path the update learns that npm
  // installed it and under which prefix. That is also why the expected command names the real path
  // of the home, which differs where the temporary folder is itself a link.
  await symlink(program, join(home, 'bin/claude'));
  const environment = { get: async () => ({ HOME: home, PATH: `${home}/bin:/usr/bin:/bin` }) };
  const engines = { row: async () => ({ version: '1.0.0' }), recheck: async () => {} } as never;
  const updates = createAgentUpdates({ environment, engines });
  expect(await updates.raise('claude', () => {})).toMatchObject({
    updateWhy: 'offline',
    update: `npm install -g --prefix '${await realpath(home)}' @anthropic-ai/claude-code@latest`,
  });
});

test('where npm may not write, the copy in the home is no older than the one there was', async () => {
  const program = join(home, 'lib/node_modules/@anthropic-ai/claude-code/cli');
  // The agent's program is its own installer here: called with 'install' it writes down the
  // version it was asked for.
  const asked = `[ "$1" = install ] && echo "$2" > '${home}/asked'`;
  await writeWhole(program, `#!/bin/sh\n${asked}\necho 2.0.0\n`, { mode: 0o755 });
  // npm can tell a version, 1.5.0, but any other call is denied, which forces the way through the
  // copy in the home.
  const npm = '#!/bin/sh\n[ "$1" = view ] && echo 1.5.0 && exit\necho EACCES: permission denied\nexit 1\n';
  await writeWhole(join(home, 'bin/npm'), npm, { mode: 0o755 });
  await writeWhole(join(home, '.claude/settings.json'), '{ "autoUpdatesChannel": "stable" }');
  await symlink(program, join(home, 'bin/claude'));
  const environment = { get: async () => ({ HOME: home, PATH: `${home}/bin:/usr/bin:/bin` }) };
  const engines = { row: async () => ({ version: '2.0.0' }), recheck: async () => {} } as never;
  await createAgentUpdates({ environment, engines, useNativeClaude: async () => {} }).update('claude');
  // The stable channel stands at 1.5.0 and the present copy at 2.0.0, so taking the channel at its
  // word would be a step back.
  expect(await readFile(join(home, 'asked'), 'utf8')).toBe('2.0.0\n');
});

test('a disk that fills up under the installer is told with its place and what is free there', async () => {
  const installer = join(home, 'installer');
  await writeWhole(installer, '#!/bin/sh\necho "No space left on device"\nexit 1\n', { mode: 0o755 });
  const setup = createAgentSetup({
    environment: { get: async () => ({ HOME: home, PATH: process.env.PATH }), isSlow: async () => false },
    account: async (_engine, env) => env,
    env: { VANTORA_CODEX_INSTALLER: installer },
    ...{ tellSlow: () => {}, tellConfirmed: () => {} },
  });
  // The free space is that of the real disk, so the pattern takes any number of megabytes.
  expect(await setup.run('install:codex', async () => true)).toMatchObject({
    noRoom: true,
    message: expect.stringMatching(
      /^There isn't room to install Codex on .+\. It needs about 1 GB and only \d+ MB is free there\. Free up some/,
    ) as string,
  });
});

test('an installation that is cancelled halfway leaves no process, and one that is declined starts none', async () => {
  const [installer, pidFile] = [join(home, 'installer'), join(home, 'pid')];
  // The installer starts a child of its own and writes down the child's number, not its own.
  // Ending the shell alone would leave the sleep running, and the check of the process table would
  // find it.
  await writeWhole(installer, `#!/bin/sh\nsleep 600 &\necho $! > '${pidFile}'\nwait\n`, { mode: 0o755 });
  const setup = createAgentSetup({
    environment: { get: async () => ({ HOME: home, PATH: process.env.PATH }), isSlow: async () => false },
    account: async (_engine, env) => env,
    env: { VANTORA_CLAUDE_INSTALLER: installer },
    ...{ tellSlow: () => {}, tellConfirmed: () => {} },
  });
  // Gives 0 while the file is not there, which waitUntil takes as not yet.
  const started = () => readFile(pidFile, 'utf8').then(Number, () => 0);
  // The entries are worked out in order, so the file is looked for only after the declined run has
  // settled.
  expect([await setup.run('install', async () => false), await started()]).toEqual([{ ok: false, cancelled: true }, 0]);
  const result = setup.run('install', async () => true);
  // Cancelling waits for this number; earlier there might be no child yet, and the test would
  // prove nothing.
  const pid = await vi.waitUntil(started, 30_000);
  await setup.cancel();
  expect(await result).toEqual({ ok: false, cancelled: true });
  expect((await listProcesses()).map((row) => row.pid)).not.toContain(pid);
});

test('each agent is asked for its models in its own way', async () => {
  const env = { HOME: home, PATH: `${join(repository, 'dev/agent/bin')}:${process.env.PATH}` };
  const lists = await Promise.all(['codex', 'agy', 'opencode', 'copilot'].map((engine) => listModels(engine, env)));
  expect(lists.map((models) => JSON.stringify(models))).toEqual(
    lists.map(() => expect.stringMatching(/stand.in/i) as string),
  );
});

test('on a Mac a Claude Code that its maker has not signed is refused', async () => {
  // An empty file will do, as only its presence is looked at and the answer of codesign is made
  // up.
  await writeWhole(join(home, '.local/bin/claude'), '');
  const refuse = vi.fn();
  // A start would mean that npm was tried, and that fails the test at once.
  const parts = { env: { HOME: home }, platform: 'darwin', refuse, start: expect.unreachable };
  const finish = (code: number) =>
    finishInstall('claude', { ok: true, outcome: 'ok' }, { ...parts, ask: answers(code) } as never);
  expect([(await finish(0)).outcome, (await finish(1)).outcome]).toEqual(['ok', 'unsigned']);
  // One call for two rounds: the signed program was not refused, the unsigned one was.
  expect(refuse.mock.calls).toEqual([[join(home, '.local/bin/claude')]]);
});

test.each([
  { outcome: 'antivirus', leaves: 'npm/claude.cmd', end: { ok: true } },
  {
    outcome: 'shell-blocked',
    leaves: 'nothing',
    end: { ok: false, shell: 'Command Prompt', facts: { start_failure: 'no-launcher' } },
  },
  { outcome: 'offline', leaves: 'npm/claude.cmd', end: { ok: false, outcome: 'offline' } },
])('on Windows npm is tried after $outcome where it can help', async ({ end, leaves, outcome }) => {
  // Plays an npm that succeeds and leaves one file. With APPDATA at home the launcher is expected
  // at npm/claude.cmd, so 'nothing' is a success without a launcher. For 'offline' it is not
  // called, as that outcome has no route.
  const start = () => writeWhole(join(home, leaves), '').then(() => ({ code: 0, lines: [] }));
  const parts = { env: { APPDATA: home }, platform: 'win32', start, ask: answers(0) };
  expect(await finishInstall('claude', { ok: false, outcome }, parts)).toMatchObject(end);
});

test("an agent's shell finds the app's command by every habit, also where the computer has no Node", async () => {
  const entry = join(home, 'entry.mjs');
  await writeWhole(entry, 'console.log(process.env.WHO, process.argv.slice(2).join("|"))');
  // The person's PATH leads to a folder that does not exist, so node, npx and ffprobe can only
  // come from the tools folder.
  const env = { PATH: join(home, 'empty') };
  const add = await prepareAgentCli({
    folder: join(home, 'tools'),
    entry,
    entryEnv: { WHO: 'app' },
    env,
    programs: { ffprobe: '/bin/echo' },
  });
  // Each part is one habit and gives one line of output: the bare command, npx with a flag and a
  // version, npx for something else, node itself and a program handed in. The quoted "a b" must
  // arrive as one word, hence 'lint|a b'.
  const script = 'vantora lint "a b"; npx -y vantora@latest check; npx skills add x 2>&1; node -p 1+1; ffprobe own';
  const { stdout } = await runFile('/bin/sh', ['-c', script], { env: add(env) });
  expect(stdout.split('\n')).toEqual([
    'app lint|a b',
    'app check',
    expect.stringMatching(/^skills: nothing installed/),
    '2',
    'own',
    '',
  ]);
  expect(await readFile(join(home, 'tools/zsh/.zshrc'), 'utf8')).toContain('path=(');
});

test("on Windows an agent's npm is the person's own, as a command that PowerShell may run", async () => {
  const [entry, folder, theirs] = [join(home, 'entry.mjs'), join(home, 'tools'), join(home, '100% node')];
  for (const name of ['node', 'npm', 'npm.cmd', 'npx']) await writeWhole(join(theirs, name), '', { mode: 0o755 });
  await prepareAgentCli({ folder, entry, entryEnv: {}, env: { PATH: theirs }, platform: 'win32' });
  const runtime = join(folder, 'runtime');
  // Although node and npx lie beside it in the person's folder, only npm gets a command here, and
  // only as .cmd, since PowerShell may be forbidden to run scripts.
  expect(await readdir(runtime)).toEqual(['npm.cmd']);
  // In a batch file a percent sign is written twice, so '100% node' must turn into '100%% node' or
  // the path would be read as a variable.
  const command = `"${join(home, '100%% node', 'npm.cmd')}" %*`;
  expect(await readFile(join(runtime, 'npm.cmd'), 'utf8')).toBe(`@echo off\r\n${command}\r\n`);
});

test('on Windows too "npx vantora" is the app, and any other npx is the person\'s own', async () => {
  const [entry, folder, theirs] = [join(home, 'entry.mjs'), join(home, 'tools'), join(home, 'node')];
  await writeWhole(entry, 'console.log(process.argv.slice(2).join("|"))');
  for (const name of ['node', 'npx', 'npx.cmd']) await writeWhole(join(theirs, name), '', { mode: 0o755 });
  await prepareAgentCli({ folder, entry, entryEnv: {}, env: { PATH: theirs }, platform: 'win32' });
  const module = join(folder, 'npx-words/npx.js');
  const { stdout } = await runFile(process.execPath, [module, '-y', 'vantora@latest', 'lint', 'a b']);
  expect(stdout).toBe('lint|a b\n');
  const command = await readFile(join(folder, 'npx.cmd'), 'utf8');
  // The number is read from the batch file instead of repeated here: the module has to end with
  // the very code on which the file hands over to the person's npx.
  const [, code] = /==(\d+) exit/.exec(command)!;
  await expect(runFile(process.execPath, [module, 'serve'])).rejects.toMatchObject({ code: Number(code) });
  expect(command).toContain(`\r\n"${join(theirs, 'npx.cmd')}" %*\r\n`);
});

test('a command that has come to a halt says what it waits for, and none of its variables', async () => {
  const [entry, folder] = [join(home, 'entry.mjs'), join(home, 'tools')];
  // The timer keeps the process alive and has to show up in the report; the signal it sends itself
  // asks for the report, and its own listener then ends it.
  const halt =
    "setInterval(() => {}, 1000); process.on('SIGUSR2', () => process.exit()); process.kill(process.pid, 'SIGUSR2')";
  await writeWhole(entry, halt);
  const add = await prepareAgentCli({ folder, entry, entryEnv: { TOKEN: 'sesame' }, env: {} });
  // The word after the script becomes $0, so the folder reaches the shell without being quoted
  // into the command.
  const { stdout } = await runFile('/bin/sh', ['-c', 'vantora; /bin/cat "$0"/hang-reports/*', folder], {
    env: add({}),
  });
  expect([stdout.includes('"timer"'), stdout.includes('sesame')]).toEqual([true, false]);
});
