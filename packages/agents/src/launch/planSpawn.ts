/*
 * Turns the options of a run into what its process is started with. The tool address and token go
 * into the environment first, then the engine's own preparation may write files or settings, and
 * what it returns is laid over options and environment. Only from that merged launch are arguments
 * and input built, so preparation has to come first. Private folders and whatever is handed to
 * `own` put their clean-up into one list, which runs when the caller releases the plan, or at once
 * when a step fails.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';

import { codexStart, usesAppServer, withShellVariables } from '../commandLines/codex.ts';
import { engineArgs } from '../commandLines/engineArgs.ts';
import { addressVariable, proofFileVariable, tokenVariable, toolServers } from '../commandLines/runOptions.ts';
import { type Harness, withModProfile } from '../harness/modProfile.ts';
import { withQuor } from '../harness/quor.ts';
import { type SpawnPlan, makePrivateFolder, removeFolder } from '../processes/spawnPlan.ts';
import { turnInput } from '../turnInput.ts';
import { prepareAgy } from './antigravity.ts';
import type { Launch, Prepared } from './launch.ts';
import { opencodeEnv, serveOpencodeRun } from './opencode.ts';
import { foldersUpwards } from './projectCode.ts';
import { addHermesEntry, prepareOpenclaw, prepareQoder } from './ownSettings.ts';

type Start = Omit<SpawnPlan, 'release' | 'cwd'>;

/** Everything between the options of a run and its process: private files, settings, side processes, the harness. */
export async function planSpawn(asked: Omit<Launch, 'privateFolder' | 'own'>, harness?: Harness): Promise<SpawnPlan> {
  const ends: (() => unknown)[] = [];
  // Taking all ends out of the list first means that a second call finds nothing left to do. One
  // end that fails does not keep the others from running, and the async wrapper turns even a
  // synchronous throw into a settled result, so this never rejects.
  async function release() {
    await Promise.allSettled(ends.splice(0).map(async (end) => end()));
  }
  async function privateFolder(purpose: string) {
    const folder = await makePrivateFolder(purpose);
    ends.push(() => removeFolder(folder));
    return folder;
  }
  try {
    const { tools } = asked.options;
    // Later entries win: the run's token and address replace variables of the same name that were
    // asked for. Without tools nothing is added.
    const env = {
      ...asked.env,
      ...(tools && { [tokenVariable]: tools.token, [addressVariable]: tools.url, ...tools.env }),
    };
    const first: Launch = { ...asked, env, privateFolder, own: (end) => void ends.push(end) };
    const prepared = await prepare(first);
    // What was prepared wins, also where it is undefined: that covers an inherited value, and Node
    // leaves undefined variables out of a child's environment.
    const launch = { ...first, options: { ...first.options, ...prepared.options }, env: { ...env, ...prepared.env } };
    const start = await startOf(launch, harness);
    // A run may be cancelled while its files are being written. Throwing here leads through the
    // catch below, so they are cleaned up and no plan is handed out.
    launch.signal.throwIfAborted();
    return { ...start, cwd: launch.project, release };
  } catch (failure) {
    // Awaited before the failure goes on, so the clean-up has been tried by the time the caller
    // hears of it.
    await release();
    throw failure;
  }
}

async function prepare(launch: Launch): Promise<Prepared> {
  const { engine, env, options } = launch;
  if (engine === 'grok') return writeGrokFiles(launch);
  if (engine === 'agy') return prepareAgy(launch);
  if (engine === 'opencode') return { env: opencodeEnv(launch) };
  if (engine === 'qoder') return prepareQoder(launch);
  if (engine === 'codex') return prepareCodex(launch);
  if (engine === 'openclaw') return prepareOpenclaw(launch);
  // Where the person's environment sets this to "true", Copilot trusts every folder and starts what lies in it.
  if (engine === 'copilot') return { env: { COPILOT_ALLOW_ALL: undefined } };
  // This registers no clean-up: the entry stays in the person's file after the run. It names
  // variables instead of values, so it fits the next run as well.
  if (engine === 'hermes' && options.tools) await addHermesEntry(env);
  return {};
}

async function startOf(launch: Launch, harness: Harness | undefined): Promise<Start> {
  const { engine, env, options, program, project, prompt } = launch;
  const input = turnInput(engine, prompt, options.rulesHeld ? undefined : options.system);
  const plain: Start = { program, args: engineArgs(engine, project, options), env, input };
  // The order matters: arguments are moved into files only after withModProfile has returned its
  // start, so they are taken as it leaves them.
  if (engine === 'claude') return keepOutOfArguments(await withModProfile(plain, launch, harness), launch);
  if (engine === 'quor') return withQuor(plain, launch, harness);
  if (engine === 'opencode') return { ...plain, ...(await serveOpencodeRun(plain.args, launch)) };
  if (engine !== 'codex') return plain;
  const args = withShellVariables(plain.args, env, process.env);
  return { ...plain, args, ...(usesAppServer(options) && { codex: codexStart(project, prompt, options) }) };
}

/** Grok has no input for its prompt, and arguments can be read by everybody on the computer. */
async function writeGrokFiles({ options, privateFolder, prompt }: Launch): Promise<Prepared> {
  const folder = await privateFolder('prompt');
  const [promptFile, agentFile] = [join(folder, 'prompt.md'), join(folder, 'agent.md')];
  // Only the name of the variable is written down; the token itself reaches Grok through the
  // environment.
  const mcpServers = toolServers(options.tools).map(({ name, url }) => ({
    [name]: { url, bearer_token_env_var: tokenVariable },
  }));
  const agent = {
    name: 'vantora',
    description: "Work on a Vantora project with the app's tools",
    discoverSkills: false,
    ...(mcpServers.length > 0 && { mcpServers }),
  };
  await writeFile(promptFile, prompt, { mode: 0o600 });
  // JSON is also valid YAML, so the header between the dashes needs no quoting of its own.
  await writeFile(agentFile, `---\n${JSON.stringify(agent)}\n---\n${options.system ?? ''}\n`, { mode: 0o600 });
  return { options: { promptFile, agentFile } };
}

/** Codex hands its commands no variable that looks like a secret, and its arguments must name none. */
async function prepareCodex({ options, privateFolder, project }: Launch): Promise<Prepared> {
  const untrusted = await foldersUpwards(project);
  // The untrusted folders are passed on in either case; the file and its variable exist only if
  // the tools bring variables of their own.
  if (!options.tools?.env) return { options: { untrusted } };
  const file = join(await privateFolder('run'), 'proof.json');
  await writeFile(file, JSON.stringify(options.tools.env), { mode: 0o600 });
  return { options: { untrusted }, env: { [proofFileVariable]: file } };
}

/**
 * Claude Code reads its tool servers from an argument or a file. The token goes into a file, and the agent's own
 * commands do not inherit it. On Windows long texts go there too: a command line has little room, and no line breaks.
 */
async function keepOutOfArguments(start: Start, { privateFolder }: Launch): Promise<Start> {
  const { [tokenVariable]: token, ...env } = start.env;
  const args = [...start.args];
  let folder: string | undefined;
  // Swaps an option's value for the path of a file that holds it: `--system-prompt`, text becomes
  // `--system-prompt-file`, path. An option that is absent changes nothing and creates no folder.
  async function intoFile(option: string, name: string, asOption = option) {
    const place = args.indexOf(option);
    if (place < 0) return;
    // The folder is made at the first need and shared by later files. That relies on the calls
    // below being awaited one after another.
    const file = join((folder ??= await privateFolder('run')), name);
    // The placeholder has to be filled in here, because the variable it names is no longer in the
    // environment that is returned.
    await writeFile(file, args[place + 1]!.replaceAll(`\${${tokenVariable}}`, token ?? ''), { mode: 0o600 });
    args.splice(place, 2, asOption, file);
  }
  if (token) await intoFile('--mcp-config', 'mcp-config.json');
  if (process.platform === 'win32') {
    await intoFile('--settings', 'settings.json');
    await intoFile('--system-prompt', 'system.md', '--system-prompt-file');
    await intoFile('--append-system-prompt', 'rules.md', '--append-system-prompt-file');
  }
  return { ...start, args, env };
}
