import { readRegistryPath } from '@vantora/system/process/registryPath.ts';
import { type RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { randomUUID } from 'node:crypto';
import { delimiter, isAbsolute } from 'node:path';

/** Where programs lie that come with the system; a shell that could not be read leaves at least these. */
export const basicPath = '/usr/local/bin:/usr/bin:/bin:/usr/sbin:/sbin';

/** Settings that the agents read and that many people set in their shell's start-up files alone. */
const engineVariables = [
  ...['ANTHROPIC_BASE_URL', 'ANTHROPIC_MODEL', 'CLAUDE_CONFIG_DIR', 'CLAUDE_CODE_USE_BEDROCK'],
  ...['CLAUDE_CODE_USE_VERTEX', 'AWS_PROFILE', 'AWS_REGION', 'CLOUD_ML_REGION', 'ANTHROPIC_VERTEX_PROJECT_ID'],
  ...['CODEX_HOME', 'OPENAI_BASE_URL', 'OPENCODE_CONFIG', 'OPENCODE_CONFIG_DIR', 'HERMES_HOME', 'OPENCLAW_HOME'],
  ...['OPENCLAW_CONFIG_PATH', 'QODER_CONFIG_DIR', 'COPILOT_HOME', 'GROK_HOME', 'CLAUDE_SECURESTORAGE_CONFIG_DIR'],
  ...['HTTP_PROXY', 'HTTPS_PROXY', 'NO_PROXY', 'NODE_EXTRA_CA_CERTS', 'SSL_CERT_FILE', 'XDG_CONFIG_HOME'],
];

/** What the person asked every program: not to report about them. */
export const optOutVariables = ['DO_NOT_TRACK', 'DISABLE_TELEMETRY', 'CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC'];

/** Only whether these are set is read: their values never leave the shell. */
const keyVariables = ['ANTHROPIC_API_KEY', 'CODEX_API_KEY'];

export interface ShellReading {
  path: string;
  variables: Record<string, string>;
  keys?: string[];
  /** Why the shell could not be read. */
  failed?: string;
}

interface ShellQuestion {
  shell: string | undefined;
  home: string;
  env: NodeJS.ProcessEnv;
  timeoutMs?: number;
}

/**
 * Programs started from the desktop do not have the Path of the person's terminal, where the agents are. The shell's
 * start-up files may print anything, so each value stands between marks that nobody else knows.
 */
export async function readLoginShell({ shell, home, env, timeoutMs = 8000 }: ShellQuestion): Promise<ShellReading> {
  if (process.platform === 'win32') return readWindowsPath(timeoutMs);
  if (!shell) return { path: '', variables: {} };
  const names = [...engineVariables, ...optOutVariables];
  const mark = `vna-${randomUUID()}`;
  const print = (name: string, value: string) => `printf '<${mark}:%s>%s</${mark}>' ${name} "${value}"`;
  const script = [
    print('PATH', '$PATH'),
    'export PATH="$PATH:/usr/bin:/bin"', // fish refuses a whole script for an assignment without a word before it
    ...names.map((name) => print(name, `$(command printenv ${name})`)),
    ...keyVariables.map((name) => print(name, `$(command printenv ${name} | command sed -n '1s/..*/set/p')`)),
  ].join('; ');
  try {
    // The shell finds its own way: what this app was started with must not look like the person's choice.
    const clean = { HOME: home, USER: env.USER, LOGNAME: env.LOGNAME, LANG: env.LANG, SHELL: shell, TERM: 'dumb' };
    const { stdout } = await runFile(shell, ['-ilc', script], {
      cwd: home,
      env: { ...clean, PATH: basicPath },
      timeoutMs,
    });
    const values = [...stdout.matchAll(new RegExp(`<${mark}:(\\w+)>([\\s\\S]*?)</${mark}>`, 'g'))].filter(
      ([, , value]) => value,
    );
    const found = new Map(values.map(([, name, value]) => [name!, value!]));
    if (!found.has('PATH')) return { path: '', variables: {}, failed: 'not understood' };
    const variables = Object.fromEntries([...found].filter(([name]) => names.includes(name)));
    return { path: found.get('PATH') ?? '', variables, keys: keyVariables.filter((name) => found.has(name)) };
  } catch (failure) {
    return { path: '', variables: {}, failed: (failure as RunFailure).reason ?? 'error' };
  }
}

/** What installers have added since the app was started stands in the registry alone. */
async function readWindowsPath(timeoutMs: number): Promise<ShellReading> {
  return readRegistryPath(timeoutMs).then(
    (path) => ({ path, variables: {} }),
    (failure: RunFailure) => ({ path: '', variables: {}, failed: failure.reason ?? 'error' }),
  );
}

/** The terminal's folders first, in its order; what only this app's own Path has comes after them. */
export function mergePaths(...paths: (string | undefined)[]): string {
  const folders = paths.flatMap((path) => (path ?? '').split(delimiter)).filter((folder) => isAbsolute(folder));
  return [...new Set(folders)].join(delimiter);
}
