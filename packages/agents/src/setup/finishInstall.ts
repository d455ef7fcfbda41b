/*
 * Takes over when an installer has ended and decides what the person is told. A success for Claude
 * Code gets its folder into the Path on Windows, or has its signature checked on a Mac. A failure
 * on Windows may be tried again through npm, and that counts only once the launcher has really
 * started. Programs are run through ask and start, which a caller can replace.
 */
import { system32Tool, windowsPowerShell } from '@vantora/system/process/windowsTools.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { askProgram } from '../checks/askProgram.ts';
import { unsignedClaude } from '../checks/checkEngine.ts';
import { type EngineFacts, type EngineId, claudeSigner, engineFacts } from '../engineFacts.data.ts';
import { homeOf } from '../environment/agentHomes.ts';
import { nativeClaude } from '../environment/claudeProgram.ts';
import { type SetupCommand, npmLine } from './setupCommand.ts';
import type { SetupEnd, StepResult } from './setupWords.ts';

interface InstallParts {
  env: NodeJS.ProcessEnv;
  /** A program in place of npm. */
  given?: string;
  start: (command: SetupCommand) => Promise<SetupEnd>;
  refuse?: (program: string) => Promise<void>;
  platform?: string;
  ask?: typeof askProgram;
}

/** What keeps Windows from running a maker's installer often lets npm through. */
const npmRoutes: Record<string, { route: string; sentence: string; shell?: string }> = {
  antivirus: { route: 'npm-after-antivirus', sentence: 'The virus scanner stopped the installer.' },
  'timed-out': { route: 'npm-after-timeout', sentence: 'The installer took too long.' },
  'download-timed-out': { route: 'npm-after-timeout', sentence: 'The download took too long.' },
  silent: { route: 'npm-after-silence', sentence: 'The installer came to a halt.' },
  busy: { route: 'npm-after-busy', sentence: 'Another program is using its files.' },
  'shell-broken': {
    route: 'npm-after-shell',
    sentence: "PowerShell can't start on this computer.",
    shell: 'Command Prompt',
  },
  'shell-blocked': { route: 'npm-after-shell', sentence: 'Windows blocked PowerShell.', shell: 'Command Prompt' },
};

/** What follows an installer's own end, as each system needs it. */
export async function finishInstall(engine: EngineId, first: StepResult, parts: InstallParts): Promise<StepResult> {
  const { ask = askProgram, env, platform = process.platform, refuse } = parts;
  if (!first.ok) return platform === 'win32' ? viaNpm(engine, first, parts) : first;
  if (engine !== 'claude') return first;
  // Awaited but not judged by its exit code: the installation counts as done even if the script
  // ended with an error.
  if (platform === 'win32') await addToPath(join(env.USERPROFILE ?? homeOf(env), '.local', 'bin'), parts);
  const program = nativeClaude(homeOf(env), platform);
  if (platform !== 'darwin' || !existsSync(program)) return first;
  // The equals sign after -R tells codesign that the rule itself follows, not the name of a file
  // that holds it.
  const rule = `-R=anchor apple generic and certificate leaf[subject.O] = "${claudeSigner}"`;
  if ((await ask('/usr/bin/codesign', ['--verify', '--strict', rule, program], env, { timeoutMs: 60_000 })).code === 0)
    return first;
  await refuse?.(program);
  return { ok: false, outcome: 'unsigned', message: unsignedClaude, command: '' };
}

async function viaNpm(engine: EngineId, first: StepResult, parts: InstallParts): Promise<StepResult> {
  const { ask = askProgram, env, given, start } = parts;
  const { install, program }: EngineFacts = engineFacts[engine];
  const way = npmRoutes[first.outcome];
  // An outcome without a route, such as 'offline', goes back unchanged, since npm would meet the
  // same obstacle.
  if (!way || !install) return first;
  // The same folder goes to npm as its prefix, so the place of the launcher is known afterwards:
  // with APPDATA at C:\A, claude is looked for at C:\A\npm\claude.cmd.
  const prefix = join(env.APPDATA ?? join(homeOf(env), 'AppData', 'Roaming'), 'npm');
  const args = ['/d', '/c', 'npm', 'install', '-g', `--allow-scripts=${install.npm}`, install.npm];
  const command = given ? { program: given, args: [] } : { program: system32Tool('cmd.exe', env), args };
  const second = await start({ ...command, env: { npm_config_prefix: prefix } });
  const launcher = join(prefix, `${program}.cmd`);
  const { route, sentence, shell } = way;
  // An exit code of 0 from npm is not enough, as the launcher can be absent or fail to start. When
  // npm itself failed there is no fault to look for, and the facts then gain only the route.
  const fault = second.code === 0 ? await launcherFault(launcher, env, ask) : undefined;
  if (second.code === 0 && !fault) {
    await addToPath(prefix, parts);
    return { ok: true, outcome: 'ok', facts: { route } };
  }
  const broken = fault && { cause: 'not-found', ...fault };
  const message = `${sentence} Run the command below in ${shell ?? 'PowerShell'}.`;
  return {
    ...first,
    message,
    command: npmLine(install),
    ...(shell && { shell }),
    facts: { ...first.facts, route, ...broken },
  };
}

/** Why what npm has put there does not start; nothing when it does. */
async function launcherFault(
  launcher: string,
  env: NodeJS.ProcessEnv,
  ask: typeof askProgram,
): Promise<StepResult['facts']> {
  if (!existsSync(launcher)) return { start_failure: 'no-launcher' };
  const answer = await ask(launcher, ['--version'], env, { timeoutMs: 60_000 }).catch(() => undefined);
  if (answer?.code === 0) return undefined;
  // Asked before the exit code, so that a program that hung is told apart from one that ended with
  // an error.
  if (answer?.stalled) return { start_failure: 'timed-out' };
  return typeof answer?.code === 'number'
    ? { start_failure: 'exit', start_exit: answer.code }
    : { start_failure: 'other' };
}

/** For the person's own terminal; the app looks there anyway. Names of variables in their Path stay as they are. */
async function addToPath(folder: string, { ask = askProgram, env }: InstallParts): Promise<void> {
  // The Path is compared with its variables expanded but written back unexpanded, and ExpandString
  // keeps them working. The folder comes in through VNA_FOLDER, so a quote in its name cannot
  // break the script. 'A;B;' becomes 'A;B;folder', and an empty Path becomes 'folder' without a
  // leading semicolon.
  const script = [
    "$key = Get-Item 'HKCU:\\Environment'",
    "$path = $key.GetValue('Path', '', 'DoNotExpandEnvironmentNames')",
    "if ([Environment]::ExpandEnvironmentVariables($path).Split(';') -contains $env:VNA_FOLDER) { exit }",
    "Set-ItemProperty 'HKCU:\\Environment' Path ($path.TrimEnd(';') + ';' + $env:VNA_FOLDER).TrimStart(';') -Type ExpandString",
  ].join('; ');
  await ask(windowsPowerShell(env), ['-NoProfile', '-NonInteractive', '-Command', script], {
    ...env,
    VNA_FOLDER: folder,
  });
}
