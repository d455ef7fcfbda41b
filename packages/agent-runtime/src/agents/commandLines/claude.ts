import {
  type RunOptions,
  addDirs,
  option,
  readOnlyRules,
  toolLimitMs,
  toolServerName,
  tokenVariable,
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
  const { access, asks, offAgents = [], offSkills = [], pluginDirs = [], resume } = options;
  const { readDirs, readOnlyDirs, session, tools } = options;
  const unwanted = [
    ...unwantedTools,
    ...readOnlyRules(readOnlyDirs),
    ...offSkills.map(({ name }) => `Skill(${name})`),
    ...offAgents.map((name) => `Agent(${name})`),
  ];
  const permission =
    access === 'full' ? ['bypassPermissions'] : ['auto', '--permission-prompts', asks ? 'host' : 'none'];
  return [
    ...['--print', '--input-format', 'stream-json', '--output-format', 'stream-json', '--verbose'],
    ...['--disallowedTools', unwanted.join(',')],
    '--include-partial-messages',
    ...(options.withoutThinking ? [] : ['--thinking-display', 'summarized']),
    ...option('--append-system-prompt', options.system),
    ...(asks ? ['--permission-prompt-tool', 'stdio'] : []),
    ...['--permission-mode', ...permission],
    ...['--setting-sources', settingSources],
    ...(options.fast ? ['--settings', JSON.stringify({ fastMode: true })] : []),
    ...['--model', options.model ?? 'default'],
    ...option('--effort', options.effort),
    ...(resume ? ['--resume', resume] : ['--session-id', session]),
    ...addDirs([project, ...readDirs]),
    ...pluginDirs.flatMap((folder) => ['--plugin-dir', folder]),
    ...(tools ? ['--mcp-config', JSON.stringify({ mcpServers: { [toolServerName]: toolServer(tools.url) } })] : []),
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

/** The same entry serves several engines; each puts the token in by itself. */
export function toolServer(url: string) {
  const headers = { Authorization: `Bearer \${${tokenVariable}}` };
  return { type: 'http', url, headers, tools: ['*'], timeout: toolLimitMs };
}
