/** Where the app's tools answer to one run, and the proof it brings. The token is never written into an argument. */
export interface RunEndpoints {
  url: string;
  token: string;
  /** Further variables for the agent and its shells. */
  env?: Record<string, string>;
}

/** The variable in which an agent finds the token of its run. */
export const tokenVariable = 'VNA_RUN_TOKEN';
/** And the one with their address, for engines whose settings are the same for every run. */
export const addressVariable = 'VNA_RUN_TOOLS';
export const toolServerName = 'vna_media';

/** How long a call of the app's tools may take: a film is not made in a minute. */
export const toolLimitMs = 600_000;

export interface RunOptions {
  mode?: 'onboarding';
  access: 'auto' | 'full';
  model?: string;
  effort?: string;
  fast?: boolean;
  /** The conversation to go on with. */
  resume?: string;
  /** The id of a new conversation, where the engine lets it be chosen. */
  session: string;
  /** Standing instructions. */
  system?: string;
  /** The agent may ask the person. */
  asks?: boolean;
  readDirs: string[];
  readOnlyDirs: string[];
  /** The only files that an onboarding run may write. */
  editPaths?: string[];
  /** Private files that an engine reads its prompt and settings from. */
  promptFile?: string;
  agentFile?: string;
  tools?: RunEndpoints;
  /** Folders with skills, in the form that Claude Code loads. */
  pluginDirs?: readonly string[];
  /** The person's own skills that they switched off: name and folder. */
  offSkills?: readonly { name: string; folder: string }[];
  /** The person's own helpers that no run of the app uses. */
  offAgents?: readonly string[];
  withoutThinking?: boolean;
}

export function addDirs(folders: readonly string[]): string[] {
  return folders.flatMap((folder) => ['--add-dir', folder]);
}

export function writableDirs({ readDirs, readOnlyDirs }: RunOptions): string[] {
  return readDirs.filter((folder) => !readOnlyDirs.includes(folder));
}

/** Rules that keep an agent from changing folders it may read. */
export function readOnlyRules(folders: readonly string[], tools = ['Edit', 'Write', 'NotebookEdit']): string[] {
  return folders.flatMap((folder) => tools.map((tool) => `${tool}(/${folder}/**)`));
}

/** An option with its value, or nothing when there is none. */
export function option(name: string, value: string | undefined): string[] {
  return value ? [name, value] : [];
}
