/*
 * Builds the arguments of `codex exec` for a new conversation or a resumed one. Both share `tail`,
 * which carries model, instructions, skills and tool server, and both end in `-`, so the prompt
 * comes by standard input.
 */
import { join } from 'node:path';

import {
  type RunOptions,
  addDirs,
  option,
  toolLimitMs,
  toolServerName,
  tokenVariable,
  writableDirs,
} from './runOptions.ts';

/** Codex reads settings as "name=value" with the value in TOML, of which JSON texts and numbers are a part. */
function setting(name: string, value: string | number | boolean | undefined): string[] {
  // An effort of "high" becomes `-c` and `model_reasoning_effort="high"`; undefined adds nothing,
  // while false and 0 are still written.
  return value === undefined ? [] : ['-c', `${name}=${JSON.stringify(value)}`];
}

/** Skills that the person switched off for this project. */
function offSkills({ offSkills: off = [] }: RunOptions): string[] {
  const entries = off.map(({ folder }) => `{path=${JSON.stringify(join(folder, 'SKILL.md'))},enabled=false}`);
  return entries.length ? ['-c', `skills.config=[${entries.join(',')}]`] : [];
}

export function codexArgs(project: string, options: RunOptions): string[] {
  // Onboarding never gets full access, even when the options ask for it.
  const full = options.access === 'full' && options.mode !== 'onboarding';
  const freedom = full ? ['--dangerously-bypass-approvals-and-sandbox'] : [];
  const guard = options.mode === 'onboarding' ? ['--sandbox', 'workspace-write'] : full ? [] : ['--approve-for-me'];
  const server = `mcp_servers.${toolServerName}`;
  const tail = [
    ...setting('allow_login_shell', false),
    ...option('-m', options.model),
    ...setting('model_reasoning_effort', options.effort),
    ...setting('service_tier', options.fast ? 'fast' : undefined),
    ...setting('developer_instructions', options.system),
    ...offSkills(options),
    ...(options.tools
      ? [
          ...setting(`${server}.url`, options.tools.url),
          ...setting(`${server}.bearer_token_env_var`, tokenVariable),
          ...setting(`${server}.tool_timeout_sec`, toolLimitMs / 1000),
        ]
      : []),
  ];
  // Folders that are also in `readOnlyDirs` are left out: reading a and b with b read-only adds a
  // alone.
  const folders = addDirs(writableDirs(options));
  if (!options.resume) {
    return ['exec', '--json', '--skip-git-repo-check', ...guard, ...freedom, '-C', project, ...folders, ...tail, '-'];
  }
  const before = full ? [] : ['--approve-for-me'];
  // `resume` is a subcommand, so the approval and folder options of `exec` have to stand before
  // it. The project is not passed here.
  const resumed = ['resume', '--json', '--skip-git-repo-check', ...freedom, ...tail, options.resume, '-'];
  return ['exec', ...before, ...folders, ...resumed];
}
