interface ModelAccess {
  /** The kinds of calls lie below it: "/messages", "/responses". */
  url: string;
  token: string;
  maxBodyBytes: number;
  responsesMaxBodyBytes: number;
}

/** Where the app's tools answer to one run, and the proof it brings. The token is never written into an argument. */
export interface RunEndpoints {
  url: string;
  token: string;
  /** Further variables for the agent and its shells. */
  env?: Record<string, string>;
  /** For the app's own agent: its way to a model. */
  model?: ModelAccess;
  /** Where the tools answer that use the computer, for a run that may. */
  computerUrl?: string;
  /** For a run that was to use it: why it may not, in words for its card. */
  computerOff?: string;
}

/** The variable in which an agent finds the token of its run. */
export const tokenVariable = 'VNA_RUN_TOKEN';
/** And the one with their address, for engines whose settings are the same for every run. */
export const addressVariable = 'VNA_RUN_TOOLS';
/** And the one that names a file with variables which the `vantora` command takes up. */
export const proofFileVariable = 'VNA_RUN_PROOF';
export const toolServerName = 'vna_media';

/** How long a call of the app's tools may take: a film is not made in a minute. */
export const toolLimitMs = 600_000;

export interface ToolServer {
  name: string;
  url: string;
  limitMs: number;
}

/** Every engine is told of these, each in its own form. */
export function toolServers(tools: RunEndpoints | undefined): ToolServer[] {
  if (!tools) return [];
  const computer = tools.computerUrl ? [{ name: 'vna_computer', url: tools.computerUrl, limitMs: 3_600_000 }] : [];
  return [{ name: toolServerName, url: tools.url, limitMs: toolLimitMs }, ...computer];
}

/** What the installed program can do, as far as that differs between its versions. */
export interface ProgramFeatures {
  withoutThinking?: boolean;
  withoutPartial?: boolean;
  withoutConfigFile?: boolean;
  /** OpenCode before its second version. */
  olderForm?: boolean;
  /** Codex can be spoken with while it works, and then also asks questions by itself. */
  appServer?: boolean;
  askTool?: boolean;
}

export interface RunOptions extends ProgramFeatures {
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
  /** The conversation that it goes on with has heard exactly these. */
  rulesHeld?: boolean;
  /** The agent may ask the person. */
  asks?: boolean;
  readDirs: string[];
  readOnlyDirs: string[];
  /** Those of the read folders that hold a brand kit. */
  kitDirs?: string[];
  /** The only files that an onboarding run may write. */
  editPaths?: string[];
  /** Private files that an engine reads its prompt and settings from. */
  promptFile?: string;
  agentFile?: string;
  tools?: RunEndpoints;
  /** Folders with skills, in the form that Claude Code loads. */
  pluginDirs?: readonly string[];
  /** The person's own skills that are on in the project, and those that are not. */
  pickedSkills?: readonly { name: string; folder: string }[];
  offSkills?: readonly { name: string; folder: string }[];
  /** Their own plugins of Claude Code that are not on here. */
  offPlugins?: readonly string[];
  /** The person's own helpers that no run of the app uses. */
  offAgents?: readonly string[];
  abilities?: readonly string[];
  /** Antigravity: its own copy of the guides; whether it may only edit; the commands that the person has allowed. */
  guidesDir?: string;
  agyAcceptEdits?: boolean;
  agyApproved?: readonly string[];
  /** Codex: the project and the folders above it, links followed. */
  untrusted?: readonly string[];
  /** OpenClaw: the file that it reads in place of the person's. */
  settingsFile?: string;
  /** Qoder: a file with the person's own tool servers. */
  userMcp?: string;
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
