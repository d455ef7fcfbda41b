/*
 * Readies what an engine needs beyond its command line, with prepareEngine choosing by name. Grok
 * gets private files whose folder is handed back in `folders`, OpenCode gets variables, and for
 * Hermes and OpenClaw the person's own configuration gains an entry for the app's tool server when
 * the run has tools. The tool entries name the token's variable instead of holding its value, so
 * the engine's environment must carry the token when it runs.
 */
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { readFile, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { parseDocument } from 'yaml';

import {
  type RunOptions,
  addressVariable,
  toolLimitMs,
  toolServerName,
  tokenVariable,
} from './commandLines/runOptions.ts';
import { fieldsOf } from './parsers/parser.ts';
import { makePrivateFolder, removeFolders } from './processes/spawnPlan.ts';

export interface EngineRun {
  project: string;
  program: string;
  prompt: string;
  options: RunOptions;
  env: NodeJS.ProcessEnv;
}

/** What an engine needs beside its command line. */
export interface Prepared {
  options?: Partial<RunOptions>;
  env?: NodeJS.ProcessEnv;
  /**
   * Still there when prepareEngine returns; nothing here removes them after a success.
   */
  folders?: string[];
}

/** Engines that read the app's tools, or the prompt itself, from files and variables. */
export async function prepareEngine(engine: string, run: EngineRun): Promise<Prepared> {
  switch (engine) {
    case 'grok':
      return writeGrokFiles(run);
    case 'opencode':
      return { env: opencodeEnv(run) };
    case 'hermes':
      if (run.options.tools)
        await addHermesEntry(join(run.env.HERMES_HOME ?? join(homedir(), '.hermes'), 'config.yaml'));
      return {};
    case 'openclaw':
      if (run.options.tools) await addOpenclawEntry(run.program, run.env);
      return {};
    default:
      return {};
  }
}

/** Grok has no input for its prompt, and arguments can be read by everybody on the computer. */
async function writeGrokFiles({ options, prompt }: EngineRun): Promise<Prepared> {
  const folder = await makePrivateFolder('prompt');
  const [promptFile, agentFile] = [join(folder, 'prompt.md'), join(folder, 'agent.md')];
  const server = options.tools && { url: options.tools.url, bearer_token_env_var: tokenVariable };
  const agent = {
    name: 'vantora',
    description: "Work on a Vantora project with the app's tools",
    discoverSkills: false,
    ...(server && { mcpServers: [{ [toolServerName]: server }] }),
  };
  try {
    await writeFile(promptFile, prompt, { mode: 0o600 });
    // JSON is also valid YAML, so the front matter needs no quoting rules of its own.
    await writeFile(agentFile, `---\n${JSON.stringify(agent)}\n---\n${options.system ?? ''}\n`, { mode: 0o600 });
  } catch (failure) {
    // The caller learns the folder's name from the return value alone, so after a failed write it
    // has to be removed here.
    await removeFolders([folder]);
    throw failure;
  }
  return { options: { promptFile, agentFile }, folders: [folder] };
}

const inlineProblem =
  'OpenCode inline configuration must be a JSON object. Put commented configuration in your OpenCode config file.';

/**
 * Blank text counts as no configuration. Text that does not parse, is no object, or has
 * `permissions` that is not a list ends in the same error.
 */
function personalOpencode(text: string | undefined): Record<string, unknown> {
  if (!text?.trim()) return {};
  let config: Record<string, unknown> | undefined;
  try {
    config = fieldsOf(JSON.parse(text));
  } catch {
    config = undefined;
  }
  if (!config || (config.permissions !== undefined && !Array.isArray(config.permissions)))
    throw new Error(inlineProblem);
  return config;
}

function opencodeEnv({ env, options, project }: Pick<EngineRun, 'env' | 'options' | 'project'>): NodeJS.ProcessEnv {
  const personal = personalOpencode(env.OPENCODE_CONFIG_CONTENT);
  const { readDirs, readOnlyDirs, tools } = options;
  const inside = (folder: string) => `${folder.replaceAll('\\', '/')}/*`;
  const allowed = readDirs.flatMap((folder) =>
    ['external_directory', 'read'].map((action) => ({ action, resource: inside(folder), effect: 'allow' })),
  );
  const denied = readOnlyDirs.map((folder) => ({ action: 'edit', resource: inside(folder), effect: 'deny' }));
  const mcp = fieldsOf(personal.mcp) ?? {};
  const server = tools && {
    type: 'remote',
    url: tools.url,
    oauth: false,
    codemode: false,
    headers: { Authorization: `Bearer {env:${tokenVariable}}` },
    timeout: { execution: toolLimitMs },
  };
  // The personal settings come first, so that ours replaces just the server of the same name and
  // their other servers stay. Permissions are appended in the order personal, allowed, denied: one
  // readable and one read-only folder add three rules, two that allow and one that denies.
  const config = {
    ...personal,
    ...(server && { mcp: { ...mcp, servers: { ...fieldsOf(mcp.servers), [toolServerName]: server } } }),
    permissions: [...((personal.permissions as unknown[] | undefined) ?? []), ...allowed, ...denied],
  };
  // Holds the additions alone, not the whole environment. The personal configuration had to be
  // merged in above, because this value takes the place of theirs under the same name.
  return {
    OPENCODE_CONFIG_CONTENT: JSON.stringify(config),
    OPENCODE_CONFIG_PROJECT_DISABLE: '1',
    OPENCODE_DISABLE_PROJECT_CONFIG: '1',
    PWD: project,
  };
}

/** Always the same entry, so that it is written once: address and token come with each run. */
const hermesEntry = {
  url: `\${${addressVariable}}`,
  headers: { Authorization: `Bearer \${${tokenVariable}}` },
  timeout: toolLimitMs / 1000,
};

/** Answers whether the file had to be changed. The person's own comments and layout stay. */
async function addHermesEntry(file: string): Promise<boolean> {
  // A missing file is read as empty text, whose document has a null root; setIn below then builds
  // the mapping from nothing.
  const document = parseDocument((await unlessMissing(readFile(file, 'utf8'))) ?? '');
  // parseDocument collects syntax errors instead of throwing them, so they must be looked at
  // before the document is used or written.
  const [problem] = document.errors;
  if (problem) throw new Error(`Hermes' config.yaml does not parse: ${problem.message}`);
  const servers = (document.toJS() as { mcp_servers?: unknown } | null)?.mcp_servers;
  if (servers !== undefined && !fieldsOf(servers)) {
    throw new Error("Hermes' config.yaml has an mcp_servers that is not a mapping.");
  }
  // Compared as JSON text, so the order of keys counts: the same values in another order are
  // written again.
  if (JSON.stringify(fieldsOf(servers)?.[toolServerName]) === JSON.stringify(hermesEntry)) return false;
  document.setIn(['mcp_servers', toolServerName], document.createNode(hermesEntry));
  await writeWhole(file, document.toString());
  return true;
}

/**
 * Leaves the change of the file to the program's own `config set`. The file is read here just to
 * see whether that call is needed.
 */
async function addOpenclawEntry(program: string, env: NodeJS.ProcessEnv): Promise<boolean> {
  const file = env.OPENCLAW_CONFIG_PATH ?? join(env.OPENCLAW_HOME ?? join(homedir(), '.openclaw'), 'openclaw.json');
  const text = (await unlessMissing(readFile(file, 'utf8'))) ?? '';
  // Searched as plain text, without parsing: both names have to occur somewhere for the call to be
  // skipped.
  if (text.includes(toolServerName) && text.includes(tokenVariable)) return false;
  const args = ['config', 'set', `mcp.servers.${toolServerName}`, JSON.stringify(hermesEntry), '--strict-json'];
  try {
    await runFile(program, args, { env, timeoutMs: 20_000 });
  } catch (failure) {
    // A RunFailure carries what the program said, which goes into the message: stderr, or stdout
    // when stderr is empty, cut to 300 characters. Other failures pass through unchanged.
    if (!(failure instanceof RunFailure)) throw failure;
    const said = (failure.stderr || failure.stdout).trim().slice(0, 300);
    throw new Error(`openclaw config set did not finish: ${said}`, { cause: failure });
  }
  return true;
}
