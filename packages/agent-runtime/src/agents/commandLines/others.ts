/*
 * Turns the same `RunOptions` into the command line of each of the remaining agents. The functions
 * start nothing and keep no state; they differ in how an agent takes its prompt, access, folders
 * and conversation. `option` leaves out a flag whose value is missing or empty, so an unset model
 * or effort is left to the agent. Where the tool server fits on the command line, `toolConfig`
 * supplies it.
 */
import { toolServer } from './claude.ts';
import { type RunOptions, addDirs, option, readOnlyRules, toolServerName, writableDirs } from './runOptions.ts';

export function grokArgs(project: string, options: RunOptions): string[] {
  // The prompt reaches Grok through this file alone, so a missing path has to stop the run before
  // it starts.
  if (!options.promptFile) throw new Error('A Grok turn requires a private prompt file');
  return [
    ...['--prompt-file', options.promptFile, ...option('--agent', options.agentFile)],
    ...['--output-format', 'streaming-messages-json', '--include-partial-messages', '--cwd', project],
    ...['--disallowed-tools', 'enter_plan_mode,exit_plan_mode', '--no-plan', ...option('--rules', options.system)],
    ...(options.access === 'full' ? ['--always-approve'] : ['--permission-mode', 'auto']),
    ...readOnlyRules(options.readOnlyDirs, ['Edit', 'Write']).flatMap((rule) => ['--deny', rule]),
    ...option('-m', options.model),
    ...option('--reasoning-effort', options.effort),
    ...option('-r', options.resume),
  ];
}

/**
 * The project is not among the arguments, so whoever starts the program has to set its working
 * folder.
 */
export function agyArgs(_project: string, options: RunOptions): string[] {
  return [
    ...['--input-format', 'stream-json', '--output-format', 'stream-json'],
    ...(options.access === 'full' ? ['--dangerously-skip-permissions'] : ['--mode', 'auto']),
    ...addDirs(writableDirs(options)),
    ...option('--model', options.model),
    ...option('--conversation', options.resume),
  ];
}

/** The tools stand in the configuration that its environment carries. */
export function opencodeArgs(_project: string, options: RunOptions): string[] {
  return [
    ...['run', '--standalone', '--format', 'json'],
    ...option('--model', options.model),
    ...option('--variant', options.effort),
    ...option('--session', options.resume),
  ];
}

/**
 * Undefined without tools, which makes `option` drop the whole flag. The text names the variable
 * that holds the token, not the token itself.
 */
function toolConfig({ tools }: RunOptions): string | undefined {
  return tools && JSON.stringify({ mcpServers: { [toolServerName]: toolServer(tools.url) } });
}

/**
 * `access` is not read: `--allow-all` stands in every run. The conversation id is joined to its
 * flag with `=`, as one argument.
 */
export function copilotArgs(project: string, options: RunOptions): string[] {
  return [
    ...['--output-format', 'json', '--allow-all', '--no-ask-user', '--no-auto-update', '--disable-builtin-mcps'],
    ...['-C', project, ...option('--additional-mcp-config', toolConfig(options))],
    ...option('--model', options.model),
    ...option('--reasoning-effort', options.effort),
    ...(options.resume ? [`--resume=${options.resume}`] : []),
  ];
}

export function hermesArgs(project: string, options: RunOptions): string[] {
  return [
    ...['chat', '--query-file', '-', '--format', 'stream-json', '--yolo', '--in', project],
    ...option('-m', options.model),
    ...option('--reasoning', options.effort),
    ...option('--resume', options.resume),
  ];
}

/**
 * The efforts passed on to `--thinking`. Another value, such as "none", finds no match and the
 * flag is left out rather than sent.
 */
const openclawEfforts = ['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'adaptive', 'max', 'ultra'];

/**
 * `resume` and `tools` have no place in this command line, so each run begins without an earlier
 * conversation.
 */
export function openclawArgs(project: string, options: RunOptions): string[] {
  const effort = openclawEfforts.find((known) => known === options.effort);
  return [
    ...['agent', 'exec', '--json', '--message-file', '-', '--cwd', project],
    ...option('--model', options.model),
    ...option('--thinking', effort),
  ];
}

/**
 * Permissions are bypassed whatever `access` says, as the flag is fixed.
 */
export function qoderArgs(project: string, options: RunOptions): string[] {
  return [
    ...['-p', '--output-format', 'stream-json', '--permission-mode', 'bypass_permissions', '--cwd', project],
    ...option('--mcp-config', toolConfig(options)),
    ...option('--model', options.model),
    ...option('--reasoning-effort', options.effort),
    ...option('--resume', options.resume),
  ];
}
