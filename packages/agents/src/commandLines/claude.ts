import { CLAUDE_DEFAULT_MODEL } from '../models.data.ts';
import {
  type RunOptions,
  addDirs,
  option,
  readOnlyRules,
  tokenVariable,
  toolServers,
  type ToolServer,
} from './runOptions.ts';

/** Modes and places of work that only make sense in a terminal. */
const unwantedTools = ['EnterPlanMode', 'ExitPlanMode', 'EnterWorktree', 'ExitWorktree'];

/**
 * Settings of the person count, those of the project do not: they can hold commands that run by themselves, and
 * projects come from other people too.
 */
const settingSources = 'user';

export function claudeArgs(project: string, options: RunOptions): string[] {
  if (options.mode === 'onboarding') return onboardingArgs(project, options);
  const { access, asks, offAgents = [], offPlugins = [], offSkills = [], pluginDirs = [], resume } = options;
  const { readDirs, readOnlyDirs, session, tools } = options;
  const unwanted = [
    ...unwantedTools,
    ...readOnlyRules(readOnlyDirs),
    ...offSkills.map(({ name }) => `Skill(${name})`),
    ...offAgents.map((name) => `Agent(${name})`),
  ];
  const permission =
    access === 'full' ? ['bypassPermissions'] : ['auto', '--permission-prompts', asks ? 'host' : 'none'];
  const settings = {
    ...(options.fast && { fastMode: true }),
    ...(offPlugins.length > 0 && { enabledPlugins: Object.fromEntries(offPlugins.map((id) => [id, false])) }),
  };
  return [
    ...['--print', '--input-format', 'stream-json', '--output-format', 'stream-json', '--verbose'],
    ...['--disallowedTools', unwanted.join(',')],
    ...(options.withoutPartial ? [] : ['--include-partial-messages']),
    ...(options.withoutThinking ? [] : ['--thinking-display', 'summarized']),
    ...option('--append-system-prompt', options.system),
    ...(asks ? ['--permission-prompt-tool', 'stdio'] : []),
    ...['--permission-mode', ...permission],
    ...['--setting-sources', settingSources],
    ...(Object.keys(settings).length ? ['--settings', JSON.stringify(settings)] : []),
    ...['--model', options.model ?? CLAUDE_DEFAULT_MODEL],
    ...option('--effort', options.effort),
    ...(resume ? ['--resume', resume] : ['--session-id', session]),
    ...addDirs([project, ...readDirs]),
    ...pluginDirs.flatMap((folder) => ['--plugin-dir', folder]),
    ...option('--mcp-config', toolConfig(toolServers(tools))),
  ];
}

/** One of several agents that write a film together: it reads what it was given and writes its own file. */
function onboardingArgs(project: string, { editPaths = [], model, session }: RunOptions): string[] {
  const edits = editPaths.flatMap((path) => [`Write(/${path})`, `Edit(/${path})`]);
  return [
    ...['--print', '--output-format', 'stream-json', '--verbose'],
    ...['--tools', 'Read,Write,Edit,Glob,Grep', '--permission-mode', 'dontAsk'],
    ...['--allowedTools', 'Read', 'Glob', 'Grep', ...edits],
    ...['--setting-sources', '', '--settings', JSON.stringify({ autoMemoryEnabled: false })],
    ...['--model', model ?? 'sonnet', '--session-id', session, '--add-dir', project],
  ];
}

/** For the app's own short questions: no tools, no settings of anybody, and no conversation is kept. */
export function shortTaskArgs({ effort, model, system }: Pick<RunOptions, 'effort' | 'model' | 'system'>): string[] {
  return [
    ...['--print', '--input-format', 'stream-json', '--output-format', 'stream-json', '--verbose'],
    ...['--tools', '', '--strict-mcp-config', '--setting-sources', '', '--no-session-persistence'],
    ...['--model', model ?? CLAUDE_DEFAULT_MODEL, ...option('--effort', effort), ...option('--system-prompt', system)],
  ];
}

/** Several engines read this form. `more`: fields that one of them wants in each entry, and others may refuse. */
export function toolConfig(servers: readonly ToolServer[], more: object = {}): string | undefined {
  const headers = { Authorization: `Bearer \${${tokenVariable}}` };
  const entries = servers.map(({ limitMs, name, url }) => [
    name,
    { type: 'http', url, headers, timeout: limitMs, ...more },
  ]);
  return entries.length ? JSON.stringify({ mcpServers: Object.fromEntries(entries) }) : undefined;
}
