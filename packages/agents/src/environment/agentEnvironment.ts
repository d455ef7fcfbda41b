import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { proxyEnvironment } from '@vantora/system/http/proxyEnvironment.ts';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

import { fieldsOf } from '../parsers/parser.ts';
import { type ShellReading, basicPath, mergePaths, optOutVariables, readLoginShell } from './loginShell.ts';

/** Variables of the app itself, and of an agent that the app may have been started by. */
const notForAgents =
  /^(?:VANTORA_(?!AGENT_BIN$)|VNA_(?:RUN|STEP)_|VITE_|ELECTRON_|CLAUDECODE$|CLAUDE_CODE_(?:ENTRYPOINT|SSE_PORT|SESSION_ID)$|NODE_OPTIONS$)/;

/** Set beside an opt-out that the app has assumed, not the person. */
export const assumedOptOut = 'VNA_ASSUMED_OPT_OUT';

/** Where installers put programs without telling the shell. */
function usualFolders(home: string): string {
  const folders = ['.local/bin', '.claude/local', '.npm-global/bin', '.bun/bin', '.opencode/bin', 'bin'];
  const system = process.platform === 'darwin' ? ['/opt/homebrew/bin', '/usr/local/bin'] : ['/usr/local/bin'];
  return [...folders.map((folder) => join(home, folder)), ...system].join(delimiter);
}

/** What somebody put on the Path for this start of the app; a start from the desktop has the system's folders alone. */
function ownFolders(path = ''): string {
  return path
    .split(delimiter)
    .filter((folder) => !basicPath.split(':').includes(folder))
    .join(delimiter);
}

/** Agents read no proxy settings but those of their environment. */
const withProxy = (env: NodeJS.ProcessEnv) =>
  proxyEnvironment(env, env.ANTHROPIC_BASE_URL ?? 'https://api.anthropic.com');

interface EnvironmentParts {
  /** The app's own variables. It gains the person's opt-outs, and the folders of their Path: both count for the app too. */
  env: NodeJS.ProcessEnv;
  home?: string;
  /** Keeps the opt-outs for a day on which the shell cannot be read. */
  optOutFile?: string;
  /** A copy of Claude Code that counts before the one on the Path. */
  claude?: () => Promise<string | undefined>;
}

/** What every agent is started with: the variables of the person's own terminal, read once and again when asked. */
export function createAgentEnvironment({ claude, env, home = homedir(), optOutFile }: EnvironmentParts) {
  const startPath = env.PATH;
  /** A shell that is too slow to be read again has told where the agents are. */
  let lastRead: ShellReading | undefined;
  let reading: Promise<{ variables: NodeJS.ProcessEnv; keys: string[]; isSlow: boolean }> | undefined;

  async function takeOptOuts({ failed, variables }: ShellReading) {
    const saved = failed && optOutFile ? fieldsOf((await readKept(optOutFile, {})).optOuts) : undefined;
    const found = Object.entries(saved ?? variables).filter(([name]) => optOutVariables.includes(name));
    const optOuts = Object.fromEntries(found) as Record<string, string>;
    if (!failed && optOutFile) await writeKept(optOutFile, { optOuts }).catch(() => {});
    if (env[assumedOptOut] && optOuts.DO_NOT_TRACK) {
      env.DO_NOT_TRACK = optOuts.DO_NOT_TRACK;
      delete env[assumedOptOut];
    }
    for (const [name, value] of Object.entries(optOuts)) env[name] ??= value;
    // Whoever could never be asked whether programs may report about them has not agreed to it.
    if (failed && !saved && !env.DO_NOT_TRACK) Object.assign(env, { DO_NOT_TRACK: '1', [assumedOptOut]: '1' });
  }

  async function read() {
    const [answer, program] = await Promise.all([readLoginShell({ shell: env.SHELL, home, env }), claude?.()]);
    await takeOptOuts(answer);
    if (!answer.failed) lastRead = answer;
    const shell = lastRead ?? answer;
    // Windows calls it Path, and would take either of two.
    const kept = Object.fromEntries(
      Object.entries(env).filter(([name]) => !notForAgents.test(name) && name !== 'Path'),
    );
    const PATH = mergePaths(ownFolders(startPath), shell.path, startPath, usualFolders(home));
    if (shell.path) env.PATH = mergePaths(startPath, shell.path);
    const variables = { ...shell.variables, ...kept, PATH, ...(program && { VANTORA_AGENT_BIN: program }) };
    return { variables, keys: shell.keys ?? [], isSlow: shell.failed === 'timeout' };
  }

  return {
    /** What is known without waiting for the shell, whose start-up files may take seconds. */
    now: (): NodeJS.ProcessEnv => ({ ...lastRead?.variables, ...env, PATH: mergePaths(startPath, usualFolders(home)) }),
    get: async (): Promise<NodeJS.ProcessEnv> => withProxy((await (reading ??= read())).variables),
    /** Names of API keys that the person's terminal has. */
    keysInShell: async (): Promise<string[]> => (await (reading ??= read())).keys,
    /** Whether the start-up files of the person's terminal take so long that its Path is unknown. */
    isSlow: async (): Promise<boolean> => (await (reading ??= read())).isSlow,
    /** After the person has installed or changed something. */
    readAgain: async (): Promise<NodeJS.ProcessEnv> => withProxy((await (reading = read())).variables),
  };
}

export type AgentEnvironment = ReturnType<typeof createAgentEnvironment>;
