/** What an engine calls its tools, in Claude's words, and the same for the names of their inputs. */
export type ToolNames = Record<string, [name: string, keys?: Record<string, string>]>;

/**
 * The names on the right matter to the event code: `Bash` makes a call a 'command' instead of a
 * step, and an input must be called `file_path` for `emitStep` to report a file. So `target_file:
 * 'a.ts'` has to become `file_path: 'a.ts'`.
 */
export const grokTools: ToolNames = {
  run_terminal_command: ['Bash'],
  read_file: ['Read', { target_file: 'file_path' }],
  search_replace: ['Edit'],
  write: ['Write'],
  list_dir: ['LS', { target_directory: 'path' }],
  grep: ['Grep'],
  todo_write: ['TodoWrite'],
  web_fetch: ['WebFetch'],
  web_search: ['WebSearch'],
};

export const opencodeTools: ToolNames = {
  bash: ['Bash'],
  read: ['Read', { filePath: 'file_path' }],
  edit: ['Edit', { filePath: 'file_path' }],
  write: ['Write', { filePath: 'file_path' }],
  patch: ['Edit', { filePath: 'file_path' }],
  list: ['LS'],
  glob: ['Glob'],
  grep: ['Grep'],
  skill: ['Skill', { name: 'skill' }],
  task: ['Task'],
  todowrite: ['TodoWrite'],
  todoread: ['TodoWrite'],
  webfetch: ['WebFetch'],
  websearch: ['WebSearch'],
};

/**
 * `path` is renamed only for tools that work on one file. `glob` and `grep` must keep it, since
 * `targetOf` reads `path` beside the pattern; renamed, the " in src" would be lost from their
 * target. Both shells become `Bash`, so that either yields a 'command' event.
 */
export const copilotTools: ToolNames = {
  bash: ['Bash'],
  powershell: ['Bash'],
  view: ['Read', { path: 'file_path' }],
  edit: ['Edit', { path: 'file_path' }],
  create: ['Write', { path: 'file_path' }],
  str_replace_editor: ['Edit', { path: 'file_path' }],
  glob: ['Glob'],
  grep: ['Grep'],
  rg: ['Grep'],
  skill: ['Skill'],
  task: ['Task'],
  update_todo: ['TodoWrite'],
  report_intent: ['TodoWrite'],
  web_fetch: ['WebFetch'],
  web_search: ['WebSearch'],
};

/**
 * Here too `path` becomes `file_path` for the file tools alone, and a skill's `name` becomes
 * `skill`.
 */
export const quorTools: ToolNames = {
  bash: ['Bash'],
  read: ['Read', { path: 'file_path' }],
  edit: ['Edit', { path: 'file_path' }],
  write: ['Write', { path: 'file_path' }],
  glob: ['Glob'],
  grep: ['Grep'],
  skill: ['Skill', { name: 'skill' }],
};

/** Hermes and Antigravity. */
export const commonTools: ToolNames = {
  terminal: ['Bash'],
  run_command: ['Bash', { CommandLine: 'command' }],
  read_file: ['Read', { path: 'file_path' }],
  view_file: ['Read', { AbsolutePath: 'file_path' }],
  write_file: ['Write', { path: 'file_path' }],
  write_to_file: ['Write', { TargetFile: 'file_path' }],
  patch: ['Edit', { path: 'file_path' }],
  replace_file_content: ['Edit', { TargetFile: 'file_path' }],
  list_dir: ['LS', { DirectoryPath: 'path' }],
  search_files: ['Grep'],
  grep_search: ['Grep', { Query: 'pattern' }],
  web_search: ['WebSearch'],
  todo: ['TodoWrite'],
};
