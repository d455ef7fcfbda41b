import { join } from 'node:path';

import { type RunOptions, addDirs, option, tokenVariable, toolServers, writableDirs } from './runOptions.ts';

/** Codex reads settings as "name=value" with the value in TOML, of which JSON texts and numbers are a part. */
function setting(name: string, value: string | number | boolean | undefined): string[] {
  return value === undefined ? [] : ['-c', `${name}=${JSON.stringify(value)}`];
}

/** Skills that the person switched off for this project. */
function offSkills({ offSkills: off = [] }: RunOptions): string[] {
  const entries = off.map(({ folder }) => `{path=${JSON.stringify(join(folder, 'SKILL.md'))},enabled=false}`);
  return entries.length ? ['-c', `skills.config=[${entries.join(',')}]`] : [];
}

function toolSettings({ tools }: RunOptions): string[] {
  return toolServers(tools).flatMap(({ limitMs, name, url }) => [
    ...setting(`mcp_servers.${name}.url`, url),
    ...setting(`mcp_servers.${name}.bearer_token_env_var`, tokenVariable),
    ...setting(`mcp_servers.${name}.tool_timeout_sec`, limitMs / 1000),
  ]);
}

/**
 * A project's own settings may name programs to run. Codex passes them by only in folders that are said not to be
 * trusted: it comes to trust every other one in which it may write, and remembers that.
 */
function distrust({ untrusted = [] }: RunOptions): string[] {
  const entries = untrusted.map((folder) => `${JSON.stringify(folder)}={trust_level="untrusted"}`);
  return entries.length ? ['-c', `projects={${entries.join(',')}}`] : [];
}

export const usesAppServer = ({ appServer, mode }: RunOptions) => appServer === true && mode !== 'onboarding';

export function codexArgs(project: string, options: RunOptions): string[] {
  if (usesAppServer(options)) {
    const asks = setting('features.default_mode_request_user_input', options.askTool || undefined);
    return [
      ...['app-server', ...setting('allow_login_shell', false), ...distrust(options)],
      ...[...asks, ...toolSettings(options)],
    ];
  }
  const full = options.access === 'full' && options.mode !== 'onboarding';
  const freedom = full ? ['--dangerously-bypass-approvals-and-sandbox'] : [];
  const guard = options.mode === 'onboarding' ? ['--sandbox', 'workspace-write'] : full ? [] : ['--approve-for-me'];
  const tail = [
    ...setting('allow_login_shell', false),
    ...distrust(options),
    ...option('-m', options.model),
    ...setting('model_reasoning_effort', options.effort),
    ...setting('service_tier', options.fast ? 'fast' : undefined),
    ...setting('developer_instructions', options.system),
    ...offSkills(options),
    ...toolSettings(options),
  ];
  const folders = addDirs(writableDirs(options));
  if (!options.resume) {
    return ['exec', '--json', '--skip-git-repo-check', ...guard, ...freedom, '-C', project, ...folders, ...tail, '-'];
  }
  const before = full ? [] : ['--approve-for-me'];
  const resumed = ['resume', '--json', '--skip-git-repo-check', ...freedom, ...tail, options.resume, '-'];
  return ['exec', ...before, ...folders, ...resumed];
}

/** What Codex is told once its server runs. */
export function codexStart(project: string, prompt: string, options: RunOptions) {
  const { effort, fast, model, pickedSkills = [], pluginDirs = [], resume, system } = options;
  const guarded = options.access !== 'full';
  return {
    thread: {
      cwd: project,
      approvalPolicy: guarded ? 'on-request' : 'never',
      approvalsReviewer: guarded ? 'auto_review' : 'user',
      sandbox: guarded ? 'workspace-write' : 'danger-full-access',
      ...(model && { model }),
      ...(fast && { serviceTier: 'fast' }),
      ...(system && { developerInstructions: system }),
      config: {
        model_reasoning_summary: 'auto',
        ...(effort && { model_reasoning_effort: effort }),
        sandbox_workspace_write: { network_access: guarded, writable_roots: writableDirs(options) },
      },
    },
    input: [{ type: 'text', text: prompt, text_elements: [] }],
    resume: resume ?? null,
    effort: effort ?? null,
    skillPicked: pickedSkills.map(({ name }) => name),
    skillRoots: pluginDirs.map((folder) => join(folder, 'skills')),
  };
}

export type CodexStart = ReturnType<typeof codexStart>;

/** Arguments can be read by everybody on the computer. */
const secretName = /KEY|TOKEN|SECRET|PASS|CREDENTIAL|AUTH|PROXY|_URL$/i;
const alwaysTold = /^(?:PATH|Path|ZDOTDIR)$/;

/** Codex builds the environment of its commands by rules of its own; what the app has added is named to it. */
export function withShellVariables(args: string[], env: NodeJS.ProcessEnv, appEnv: NodeJS.ProcessEnv): string[] {
  const place = args.indexOf('allow_login_shell=false') + 1;
  const added = Object.entries(env).filter(
    ([name, value]) =>
      /^[A-Z_]\w*$/i.test(name) && !secretName.test(name) && (value !== appEnv[name] || alwaysTold.test(name)),
  );
  const told = added.flatMap(([name, value]) => setting(`shell_environment_policy.set.${name}`, value));
  const withKey = env.CODEX_API_KEY
    ? [...setting('cli_auth_credentials_store', 'ephemeral'), ...setting('model_provider', 'openai')]
    : [];
  return place ? args.toSpliced(place, 0, ...told, ...withKey) : args;
}
