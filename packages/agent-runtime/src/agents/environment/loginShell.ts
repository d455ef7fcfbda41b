import { type RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { delimiter, isAbsolute } from 'node:path';

/** Where programs lie that come with the system; a shell that could not be read leaves at least these. */
export const basicPath = '/usr/local/bin:/usr/bin:/bin:/usr/sbin:/sbin';

/** Settings that the agents read and that many people set in their shell's start-up files alone. */
const engineVariables = [
  ...['ANTHROPIC_BASE_URL', 'ANTHROPIC_MODEL', 'CLAUDE_CONFIG_DIR', 'CLAUDE_CODE_USE_BEDROCK'],
  ...['CLAUDE_CODE_USE_VERTEX', 'AWS_PROFILE', 'AWS_REGION', 'CLOUD_ML_REGION', 'ANTHROPIC_VERTEX_PROJECT_ID'],
  ...['CODEX_HOME', 'OPENAI_BASE_URL', 'OPENCODE_CONFIG', 'OPENCODE_CONFIG_DIR', 'HERMES_HOME', 'OPENCLAW_HOME'],
  ...['HTTP_PROXY', 'HTTPS_PROXY', 'NO_PROXY', 'NODE_EXTRA_CA_CERTS', 'SSL_CERT_FILE', 'XDG_CONFIG_HOME'],
];

/** What the person asked every program: not to report about them. */
const optOutVariables = ['DO_NOT_TRACK', 'DISABLE_TELEMETRY', 'CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC'];

export interface ShellReading {
  path: string;
  variables: Record<string, string>;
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
 * start-up files may print anything, so each value stands between marks of its own.
 */
export async function readLoginShell({ shell, home, env, timeoutMs = 8000 }: ShellQuestion): Promise<ShellReading> {
  if (!shell || process.platform === 'win32') return { path: '', variables: {} };
  const names = [...engineVariables, ...optOutVariables];
  const print = (name: string, value: string) => `printf '<vna:%s>%s</vna:%s>' ${name} "${value}" ${name}`;
  const script = [
    print('PATH', '$PATH'),
    'PATH="$PATH:/usr/bin:/bin"',
    ...names.map((name) => print(name, `$(command printenv ${name})`)),
  ].join('; ');
  try {
    // The shell finds its own way: what this app was started with must not look like the person's choice.
    const clean = { HOME: home, USER: env.USER, LOGNAME: env.LOGNAME, LANG: env.LANG, SHELL: shell, TERM: 'dumb' };
    const { stdout } = await runFile(shell, ['-ilc', script], {
      cwd: home,
      env: { ...clean, PATH: basicPath },
      timeoutMs,
    });
    const values = [...stdout.matchAll(/<vna:(\w+)>([\s\S]*?)<\/vna:\1>/g)].filter(([, , value]) => value);
    const { PATH = '', ...variables } = Object.fromEntries(values.map(([, name, value]) => [name!, value!]));
    return { path: PATH, variables };
  } catch (failure) {
    return { path: '', variables: {}, failed: (failure as RunFailure).reason ?? 'error' };
  }
}

/** The terminal's folders first, in its order; what only this app's own Path has comes after them. */
export function mergePaths(...paths: (string | undefined)[]): string {
  const folders = paths.flatMap((path) => (path ?? '').split(delimiter)).filter((folder) => isAbsolute(folder));
  return [...new Set(folders)].join(delimiter);
}
