import { ownToolWords } from '@vantora/studio-contracts/runs/ownToolWords.ts';

/** What the person reads while a tool of the agent runs. */
const doing: Record<string, string> = {
  Bash: 'Running a command',
  BashOutput: 'Reading a command’s output',
  Edit: 'Editing',
  Glob: 'Looking for files',
  Grep: 'Searching',
  KillShell: 'Ending a command',
  LS: 'Looking at a folder',
  MultiEdit: 'Editing',
  NotebookEdit: 'Editing',
  Read: 'Reading',
  Skill: 'Reading a skill',
  Task: 'Asking a helper',
  Agent: 'Asking a helper',
  TodoWrite: 'Planning',
  WebFetch: 'Reading a page',
  WebSearch: 'Searching the web',
  Write: 'Writing',
  fileChange: 'Editing',
  file_change: 'Editing',
  web_search: 'Searching the web',
};

/** Tools of MCP servers are named "mcp__SERVER__TOOL", the app's own with "_" or "." between their words. */
export function toolWords(name: string): string {
  const tool = /^mcp__.+?__(.+)$/.exec(name)?.[1];
  const own = tool && ownToolWords(tool);
  if (own) return own[0];
  if (tool) return `Using ${tool.replace(/[._]+/g, ' ')}`;
  return doing[name] ?? 'Working';
}

/** Book-keeping of the agent, of no interest in a list of what it did; a question has a card of its own. */
export const hiddenTools = new Set([
  'AskUserQuestion',
  'BashOutput',
  'ExitPlanMode',
  'KillShell',
  'TodoWrite',
  'ToolSearch',
]);

/** Where a tool's input says what it acts on, the most telling first. */
export const targetFields = ['file_path', 'notebook_path', 'path', 'url', 'query', 'skill', 'description', 'prompt'];
