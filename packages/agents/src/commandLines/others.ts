/*
 * Builds the arguments for the engines that have no module of their own here. Each builder only
 * turns run options into a list of words, starting nothing; engineArgs picks the builder and has
 * by then dropped a resume id that is not well formed. An option without a value leaves out its
 * flag as well, so most optional settings need no check. The builders differ mainly in how they
 * express access, folders and tool servers.
 */
import { toolConfig } from './claude.ts';
import { type RunOptions, addDirs, option, readOnlyRules, toolServers, writableDirs } from './runOptions.ts';

export function grokArgs(project: string, options: RunOptions): string[] {
  // Grok reads its prompt from this file and not from its input, so a run without one stops here
  // before any arguments exist.
  if (!options.promptFile) throw new Error('A Grok turn requires a private prompt file');
  // The deny rules for read-only folders are added with full access too, not just in auto mode.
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

export function agyArgs(_project: string, options: RunOptions): string[] {
  const { access, agyAcceptEdits, agyApproved = [], guidesDir, kitDirs = [] } = options;
  // An approved command "git status" becomes the rule "command(git status)". With full access the
  // list stays empty, since permissions are skipped as a whole.
  const allow = access === 'full' ? [] : agyApproved.map((command) => `command(${command})`);
  // The same folder can come from several sources, and the set keeps its first place: guides /g,
  // writable /w and /g, kit /k give /g, /w, /k.
  return [
    ...['--input-format', 'stream-json', '--output-format', 'stream-json'],
    ...(access === 'full' ? ['--dangerously-skip-permissions'] : ['--mode', agyAcceptEdits ? 'accept-edits' : 'auto']),
    ...addDirs([...new Set([...(guidesDir ? [guidesDir] : []), ...writableDirs(options), ...kitDirs])]),
    ...option('--model', options.model),
    ...option('--conversation', options.resume),
    ...(allow.length ? ['--settings', JSON.stringify({ permissions: { allow } })] : []),
  ];
}

/** The tools stand in the configuration that its environment carries. */
export function opencodeArgs(_project: string, options: RunOptions): string[] {
  // The older form does not get --standalone and gets the log flags instead.
  return [
    ...['run', ...(options.olderForm ? [] : ['--standalone']), '--format', 'json'],
    // Only its log tells that it waits for its model.
    ...(options.olderForm ? ['--print-logs', '--log-level', 'ERROR'] : []),
    ...option('--model', options.model),
    ...option('--variant', options.effort),
    ...option('--session', options.resume),
  ];
}

/** Copilot and Qoder want the tools of a server named. */
const everyTool = { tools: ['*'] };

export function copilotArgs(project: string, options: RunOptions): string[] {
  // The resume id is joined to its flag with "=", as one word; a test holds this form. everyTool
  // adds the list of tools to each server entry, which Claude would refuse.
  return [
    ...['--output-format', 'json', '--allow-all', '--no-ask-user', '--no-auto-update', '--disable-builtin-mcps'],
    ...['-C', project, ...option('--additional-mcp-config', toolConfig(toolServers(options.tools), everyTool))],
    ...option('--model', options.model),
    ...option('--reasoning-effort', options.effort),
    ...(options.resume ? [`--resume=${options.resume}`] : []),
  ];
}

/**
 * The "-" stands where a file name would, so the query is read from the input.
 */
export function hermesArgs(project: string, options: RunOptions): string[] {
  return [
    ...['chat', '--query-file', '-', '--format', 'stream-json', '--yolo', '--in', project],
    ...option('-m', options.model),
    ...option('--reasoning', options.effort),
    ...option('--resume', options.resume),
  ];
}

const openclawEfforts = ['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'adaptive', 'max', 'ultra'];

export function openclawArgs(project: string, options: RunOptions): string[] {
  // Only an exact match passes: "high" gives --thinking high, while "heroic" gives undefined and
  // the flag is left out.
  const effort = openclawEfforts.find((known) => known === options.effort);
  return [
    // Its own limit of ten minutes is switched off: the app ends agents that hang.
    ...['agent', 'exec', '--json', '--timeout', '0', '--message-file', '-', '--cwd', project],
    ...option('--model', options.model),
    ...option('--thinking', effort),
    ...option('--config', options.withoutConfigFile ? undefined : options.settingsFile),
  ];
}

export function qoderArgs(project: string, options: RunOptions): string[] {
  // --mcp-config can appear twice, first with the person's own servers and then with those of the
  // app, of which just the first is passed on. Without any tool server, toolConfig gives undefined
  // and the second flag is dropped.
  return [
    ...['-p', '--output-format', 'stream-json', '--permission-mode', 'bypass_permissions', '--cwd', project],
    // A project's own settings and tool servers may name programs to run.
    ...['--setting-sources', 'user', '--strict-mcp-config'],
    ...addDirs(writableDirs(options)),
    ...option('--mcp-config', options.userMcp),
    ...option('--mcp-config', toolConfig(toolServers(options.tools).slice(0, 1), everyTool)),
    ...option('--model', options.model),
    ...option('--reasoning-effort', options.effort),
    ...option('--resume', options.resume),
  ];
}

/** All else stands in the record of its run. */
export function quorArgs(_project: string, { resume }: RunOptions): string[] {
  // A new chat has no id to resume, so its argument list is empty.
  return option('--session-id', resume);
}
