/*
 * Runs the agent list, its checks and the model listing against small shell scripts that answer as
 * the agents would. `install` writes such a script into the temporary home, and a test reaches it
 * through the PATH that a shell profile exports or through one handed over directly. Installed
 * scripts also log their starts, which lets a test tell a remembered result from a fresh one.
 * Installing again under the same name changes what the agent says, while its log goes on. The
 * scripts need a POSIX shell, so the tests are skipped on Windows.
 */
import { createSealer } from '@vantora/system/secrets/sealer.ts';
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { chmod, mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { createAgentEnvironment } from '../environment/agentEnvironment.ts';
import { readLoginShell } from '../environment/loginShell.ts';
import { listModels } from '../models/listModels.ts';
import { createEngineTerms } from '../setup/engineTerms.ts';
import { createEngineChecks } from './checkEngine.ts';
import { createEngineList, pickEngine } from './engineList.ts';

/**
 * New for each test and removed after it, so programs, settings and start logs never carry over
 * from one test to the next.
 */
let home: string;
beforeEach(() => liftTimeLimits());
beforeEach(async () => void (home = await mkdtemp(join(tmpdir(), 'vna-home-'))));
afterEach(() => rm(home, { recursive: true, force: true }));

/** A program as an installer leaves it: in a folder that only the person's shell knows. */
async function install(name: string, script: string) {
  const folder = join(home, 'tools');
  await mkdir(folder, { recursive: true });
  // The start is logged before the script's own part runs, so even a program that crashes or kills
  // itself leaves a line with its first argument.
  await writeFile(join(folder, name), `#!/bin/sh\necho "$1" >> '${home}/${name}.starts'\n${script}\n`);
  await chmod(join(folder, name), 0o755);
}

test.skipIf(process.platform === 'win32')(
  'agents are found where the terminal finds them, and asked who is signed in',
  async () => {
    // The greeting holds `<vna:PATH>` on purpose: what a profile prints must not be taken for the
    // PATH. The folder for CODEX_HOME is made here because the sign-in check reports a missing one
    // as signed out.
    await writeFile(
      join(home, '.bash_profile'),
      'echo "Welcome <vna:PATH>/nowhere"\nmkdir -p "$HOME/codex home"\nexport PATH="$HOME/tools:$PATH" ANTHROPIC_API_KEY=sk-shell CODEX_HOME="$HOME/codex home"\n',
    );
    await install(
      'claude',
      'case "$1" in --version) echo "2.1.9 (Claude Code)";; *) echo \'{"loggedIn": false}\'; exit 1;; esac',
    );
    // Answers on stderr, and only where CODEX_HOME has arrived. Without it `test` fails, the exit
    // code is 1 and the state would not be `ready`.
    await install(
      'codex',
      'case "$1" in --version) echo codex-cli 1.2.3;; *) test -n "$CODEX_HOME" && echo "Logged in using ChatGPT" >&2;; esac',
    );
    await install('opencode', 'echo "Illegal instruction" >&2; exit 132');
    const env = { HOME: home, SHELL: '/bin/bash', PATH: '/usr/bin:/bin', CLAUDECODE: '1', VANTORA_DESKTOP_DATA: '/x' };
    const environment = createAgentEnvironment({ env, home });
    const list = createEngineList({ environment, ownEngines: async () => [] });

    const rows = await list.rows();
    // The third column is the version, or the start error where no version was read.
    const found = rows
      .filter(({ installed }) => installed)
      .map(({ id, state, version, startError }) => [id, state, version ?? startError]);
    expect(found).toEqual([
      ['claude', 'signed-out', '2.1.9'],
      ['codex', 'ready', '1.2.3'],
      ['opencode', 'could-not-check', 'Illegal instruction'],
    ]);
    // Codex is the only row in state `ready`. Opencode is not even runnable because of its start
    // error, so asking for it by name throws instead of falling back to another agent.
    expect(pickEngine(rows)).toBe('codex');
    expect(() => pickEngine(rows, 'opencode')).toThrow('That agent is not set up here');
    // The rows keep the order of the engine facts, so these indexes depend on it. `keyToSave`
    // needs both a signed-out Claude and its key in the shell; the key itself must stay out of the
    // environment, as the next check shows.
    expect([rows[0]!.keyToSave, rows[1]!.plan, rows[4]!.startCrashed]).toEqual([true, 'ChatGPT', true]);
    expect(JSON.stringify(await environment.get())).not.toContain('sk-shell');
    const given = await environment.get();
    expect([given.CODEX_HOME, given.CLAUDECODE, given.VANTORA_DESKTOP_DATA]).toEqual([
      `${home}/codex home`,
      undefined,
      undefined,
    ]);

    // A program that crashed is left alone until its file changes.
    await list.recheck();
    // One line after two checks: the second did not start the program. Rewriting the script below
    // is what makes it run again.
    expect(await readFile(join(home, 'opencode.starts'), 'utf8')).toBe('--version\n');
    await install('opencode', 'echo 3.0.0');
    const again = await list.recheck();
    expect(again.find(({ id }) => id === 'opencode')).toMatchObject({ version: '3.0.0', runnable: true });
  },
);

test.skipIf(process.platform === 'win32')('fish, which knows no bare assignment, is understood', async () => {
  const fish = join(home, 'fish');
  // Like fish, this shell fails on `; PATH=` in the command text, here by ending without output.
  // Any other command runs with PATH set to `/fish/bin`, which is the value that must come back.
  await writeFile(fish, '#!/bin/sh\ncase "$2" in *"; PATH="*) exit 0;; esac\nPATH=/fish/bin; eval "$2"\n', {
    mode: 0o755,
  });
  expect(await readLoginShell({ shell: fish, home, env: {} })).toMatchObject({ path: '/fish/bin' });
});

test.skipIf(process.platform === 'win32')('a shell that cannot be read again loses no agent', async () => {
  const shell = join(home, 'shell');
  await writeFile(shell, '#!/bin/sh\nPATH="/own/tools:$PATH"; eval "$2"\n', { mode: 0o755 });
  const environment = createAgentEnvironment({ env: { SHELL: shell, PATH: '/usr/bin:/bin' }, home });
  expect((await environment.get()).PATH).toContain('/own/tools');
  // Overwriting keeps the file's executable mode, so the shell still starts but now fails. The
  // PATH read earlier has to survive that.
  await writeFile(shell, '#!/bin/sh\nexit 1\n');
  expect((await environment.readAgain()).PATH).toContain('/own/tools');
});

test.skipIf(process.platform === 'win32')(
  'who works with a provider of their own is not asked to sign in, and sees the model that is asked',
  async () => {
    await mkdir(join(home, '.codex'));
    // `env_key` names the variable to look for, and MY_KEY is set in the environment below. That
    // alone makes Codex signed in with login `env`, before any status command is run.
    const provider = '[model_providers.mine]\nenv_key = "MY_KEY"\n';
    await writeFile(join(home, '.codex/config.toml'), `model = "own-one"\nmodel_provider = "mine"\n${provider}`);
    await install('codex', 'echo 1.2.3');
    // When the `auth` answer reads as signed out, the check goes on to `models`. A line such as
    // `own/one`, a provider and a model with a slash between, then counts as signed in.
    await install(
      'opencode',
      'case "$1" in --version) echo 1.19.5;; auth) echo "0 credentials";; *) echo own/one;; esac',
    );
    const env = { HOME: home, PATH: `${join(home, 'tools')}:/usr/bin:/bin`, MY_KEY: 'secret' };
    const check = createEngineChecks();
    expect([await check('codex', env), await check('opencode', env)]).toMatchObject([
      { signedIn: true, login: 'env' },
      { signedIn: true },
    ]);
    expect(await listModels('codex', env)).toMatchObject([{ id: 'own-one', isDefault: true }]);
  },
);

const copilotModel = { id: 'm', model_picker_enabled: true, capabilities: { type: 'chat' } };
/**
 * The first line has `models` that are no list. The second holds the list as JSON text inside
 * JSON, so it must be parsed twice to reach `m`.
 */
const copilotLog = ['{"models": "none yet"}', JSON.stringify({ models: JSON.stringify([copilotModel]) })].join('\n');
// The copilot script loops to its last argument and writes its log there, which relies on
// `askCopilot` passing the log folder last.
test.skipIf(process.platform === 'win32').each([
  { engine: 'agy', says: `printf 'Loading...\\nm\\tThe model\\r\\n'` },
  { engine: 'grok', says: `printf 'Models:\\n* m (default)\\n'` },
  { engine: 'copilot', says: `for last; do :; done; cat > "$last/a.log" <<'END'\n${copilotLog}\nEND` },
])('what $engine says beside its models is none', async ({ engine, says }) => {
  await install(engine, says);
  const env = { HOME: home, PATH: `${join(home, 'tools')}:/usr/bin:/bin` };
  expect((await listModels(engine, env)).map(({ id }) => id)).toEqual(['m']);
});

test.skipIf(process.platform === 'win32')(
  'a plan that was found still counts while the agent cannot say who is signed in',
  async () => {
    const say = (answer: string) => install('claude', `case "$1" in --version) echo 2.1.9;; *) ${answer};; esac`);
    await say('echo \'{"loggedIn": true, "subscriptionType": "max"}\'');
    const terms = createEngineTerms({ folder: home, sealer: createSealer({ folder: home }) });
    const env = { HOME: home, SHELL: '/bin/sh', PATH: `${join(home, 'tools')}:/usr/bin:/bin`, ANTHROPIC_API_KEY: 'sk' };
    const environment = createAgentEnvironment({ env, home });
    const list = createEngineList({ environment, ownEngines: async () => [], terms });
    // With an id, `recheck` leaves the shell unread but still resolves to all rows, hence the
    // search.
    const state = async () => (await list.recheck('claude')).find(({ id }) => id === 'claude')!.state;
    expect(await state()).toBe('ready');
    // No words and a code other than 0 give `signedIn: null`. That does not overwrite the plan
    // noted by the first check, so the state stays `ready`.
    await say('exit 2');
    expect(await state()).toBe('ready');
  },
);

test.skipIf(process.platform === 'win32')(
  'an agent whose last run was signed out gets the next request again once somebody has signed in',
  async () => {
    await install('codex', 'case "$1" in --version) echo 1.2.3;; *) echo "Logged in using ChatGPT";; esac');
    const sign = (isIn: boolean) =>
      install('claude', `case "$1" in --version) echo 2.1.9;; *) echo '{"loggedIn": ${isIn}}';; esac`);
    await sign(false);
    const env = { HOME: home, SHELL: '/bin/sh', PATH: `${join(home, 'tools')}:/usr/bin:/bin` };
    const environment = createAgentEnvironment({ env, home });
    const list = createEngineList({ environment, ownEngines: async () => [] });
    // The mark makes Claude's row `signed-out` whatever its check says, until something clears it.
    list.noteRun('claude', 'signed-out');
    expect(await list.pick(undefined, ['claude'])).toBe('codex');
    // Nobody calls `recheck` here: `pick` itself checks an agent that was not ready and clears the
    // mark once the answer is `ready`.
    await sign(true);
    expect(await list.pick(undefined, ['claude'])).toBe('claude');
  },
);

test.skipIf(process.platform === 'win32')('a program that was stopped from outside is tried again', async () => {
  await install('opencode', 'kill -KILL $$');
  const check = createEngineChecks();
  // The script uses only what is built into the shell, so PATH needs no system folders.
  const env = { PATH: join(home, 'tools') };
  expect(await check('opencode', env)).toMatchObject({ startError: 'It was stopped as it started.' });
  await check('opencode', env);
  // Two checks, two starts: unlike a crash, a kill is not remembered against the file.
  expect(await readFile(join(home, 'opencode.starts'), 'utf8')).toBe('--version\n--version\n');
});

test.skipIf(process.platform === 'win32')('a program that the system could not start has not crashed', async () => {
  // The interpreter in the first line does not exist yet, so the system cannot start the script at
  // all.
  await writeFile(join(home, 'opencode'), `#!${home}/runtime\necho 3.0.0\n`, { mode: 0o755 });
  const check = createEngineChecks();
  expect(await check('opencode', { PATH: home })).toEqual({
    installed: true,
    signedIn: null,
    startError: expect.not.stringContaining('crashes') as string,
  });
  // Only the interpreter appears; the program's file stays as it was. The version can be read only
  // if the earlier failure was not kept.
  await symlink('/bin/sh', join(home, 'runtime'));
  expect(await check('opencode', { PATH: home })).toMatchObject({ version: '3.0.0' });
});

test.skipIf(process.platform === 'win32')(
  'a sign-in that cannot be asked for is unknown, and no failure of the list',
  async () => {
    await install('copilot', 'echo 9.0.0');
    // Its check needs a folder of its own.
    vi.stubEnv('TMPDIR', '/dev/null');
    // Without this, the next test could not make its home, since `tmpdir()` reads TMPDIR too.
    onTestFinished(() => void vi.unstubAllEnvs());
    const answer = await createEngineChecks()('copilot', { PATH: join(home, 'tools') });
    expect(answer).toEqual({ installed: true, version: '9.0.0', signedIn: null });
  },
);
