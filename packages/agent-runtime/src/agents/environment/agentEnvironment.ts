import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

import { basicPath, mergePaths, readLoginShell } from './loginShell.ts';

/** Variables of the app itself, and of an agent that the app may have been started by. */
const notForAgents =
  /^(?:VANTORA_|VITE_|ELECTRON_|CLAUDECODE$|CLAUDE_CODE_(?:ENTRYPOINT|SSE_PORT|SESSION_ID)$|NODE_OPTIONS$)/;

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

interface EnvironmentParts {
  env: NodeJS.ProcessEnv;
  home?: string;
}

/** What every agent is started with: the variables of the person's own terminal, read once and again when asked. */
export function createAgentEnvironment({ env, home = homedir() }: EnvironmentParts) {
  const kept = Object.fromEntries(Object.entries(env).filter(([name]) => !notForAgents.test(name)));
  let reading: Promise<NodeJS.ProcessEnv> | undefined;

  async function read(): Promise<NodeJS.ProcessEnv> {
    const shell = await readLoginShell({ shell: env.SHELL, home, env });
    const PATH = mergePaths(ownFolders(env.PATH), shell.path, env.PATH, usualFolders(home));
    // Whoever could not be asked whether programs may report about them has not agreed to it.
    const optOut = shell.failed && !kept.DO_NOT_TRACK ? { DO_NOT_TRACK: '1' } : {};
    return { ...shell.variables, ...optOut, ...kept, PATH };
  }

  return {
    get: (): Promise<NodeJS.ProcessEnv> => (reading ??= read()),
    /** After the person has installed or changed something. */
    readAgain(): Promise<NodeJS.ProcessEnv> {
      reading = read();
      return reading;
    },
  };
}

export type AgentEnvironment = ReturnType<typeof createAgentEnvironment>;
