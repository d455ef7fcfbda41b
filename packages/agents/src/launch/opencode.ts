/*
 * Gives OpenCode the tools, skills and folder rules of a run through its environment, and starts a
 * private server where the newer form has tools. opencodeEnv lays these over the person's inline
 * configuration, in one of two shapes chosen by `olderForm`. serveOpencodeRun starts the server,
 * asks it again and again how its tools stand, and then returns arguments and environment that
 * lead the run to it. A server that fails to start is noted and gives undefined, while an abort
 * throws.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readBody, request } from '@vantora/system/http/request.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join, relative } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { tokenVariable, toolServers } from '../commandLines/runOptions.ts';
import { type Fields, fieldsOf, listOf, parseObject } from '../parsers/parser.ts';
import type { Launch } from './launch.ts';

/** A project's own settings may name programs to run. */
export const withoutProjectConfig = { OPENCODE_CONFIG_PROJECT_DISABLE: '1', OPENCODE_DISABLE_PROJECT_CONFIG: '1' };

function personalConfig(text = ''): Fields {
  const config = text.trim() ? parseObject(text) : {};
  // Blank text counts as an empty configuration. `permissions` must be a list if it is there,
  // because listIn would otherwise drop the person's rules without a word.
  if (config && (config.permissions === undefined || Array.isArray(config.permissions))) return config;
  throw new Refusal(
    'OpenCode inline configuration must be a JSON object. Put commented configuration in your OpenCode config file.',
  );
}

const inside = (folder: string) => `${folder.replaceAll('\\', '/')}/*`;
const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Tools, skills and folders of a run stand in OpenCode's variables, on top of what the person has put there. */
export function opencodeEnv({ env, options, project }: Pick<Launch, 'env' | 'options' | 'project'>): NodeJS.ProcessEnv {
  const personal = personalConfig(env.OPENCODE_CONFIG_CONTENT);
  const { olderForm, pluginDirs = [], readDirs, readOnlyDirs, tools } = options;
  const skills = pluginDirs.map((folder) => join(folder, 'skills'));
  const read = readDirs.map(inside);
  const locked = readOnlyDirs.flatMap((folder) => [inside(folder), inside(relative(project, folder))]);
  // The configuration names only the variable; the token itself is not written into it.
  const headers = { Authorization: `Bearer {env:${tokenVariable}}` };
  const servers = Object.fromEntries(
    toolServers(tools).map(({ limitMs, name, url }) => {
      const limits = olderForm ? { timeout: limitMs } : { codemode: false, timeout: { execution: limitMs } };
      return [name, { type: 'remote', url, oauth: false, headers, ...limits }];
    }),
  );
  const mcp = fieldsOf(personal.mcp);
  // Here servers stand directly under `mcp`, and permissions have a variable of their own. The
  // run's `external_directory` and `edit` replace the person's entries of those names as a whole.
  if (olderForm) {
    const all = (paths: string[], effect: string) => Object.fromEntries(paths.map((path) => [path, effect]));
    const paths = [...listIn(fieldsOf(personal.skills)?.paths), ...skills];
    const outside = options.access === 'full' ? 'allow' : all(read, 'allow');
    const permission = { external_directory: outside, edit: all(locked, 'deny') };
    return {
      ...withoutProjectConfig,
      OPENCODE_CONFIG_CONTENT: JSON.stringify({ ...personal, mcp: { ...mcp, ...servers }, skills: { paths } }),
      OPENCODE_PERMISSION: JSON.stringify({ ...parseObject(env.OPENCODE_PERMISSION ?? ''), ...permission }),
    };
  }
  // The person's rules come first, then what the run allows, then the edits it denies. So even
  // with full access the locked folders keep a denial after the general `*`.
  const config = {
    ...personal,
    ...(tools && { mcp: { ...mcp, servers: { ...fieldsOf(mcp?.servers), ...servers } } }),
    ...(skills.length > 0 && { skills: [...listIn(personal.skills), ...skills] }),
    permissions: [
      ...listIn(personal.permissions),
      ...(options.access === 'full' ? ['*'] : read).flatMap((resource) =>
        ['external_directory', 'read'].map((action) => ({ action, resource, effect: 'allow' })),
      ),
      ...locked.map((resource) => ({ action: 'edit', resource, effect: 'deny' })),
    ],
  };
  return { ...withoutProjectConfig, OPENCODE_CONFIG_CONTENT: JSON.stringify(config) };
}

const limits = { bannerMs: 15_000, toolsMs: 10_000, emptyMs: 1000, askMs: 1000, pauseMs: 25 };

/**
 * By itself OpenCode begins before it is connected with its tools. So the run gets a server of its own, and is started
 * once that is. Nothing: there is none, and the run does without.
 */
export async function serveOpencodeRun(args: string[], launch: Launch) {
  const { env, options, signal } = launch;
  const server = options.tools && !options.olderForm ? await startServer(launch) : undefined;
  if (!server) return undefined;
  const began = performance.now();
  for (let waited = 0; waited < limits.toolsMs; waited = performance.now() - began) {
    const status = await toolStatus(server, signal);
    // An empty list may only mean that the tools are not loaded yet, so it is believed after a
    // second. When the ten seconds are up, the run goes on with whatever is connected.
    if (status === 'settled' || (status === 'empty' && waited > limits.emptyMs)) break;
    await wait(limits.pauseMs, undefined, { signal });
  }
  // `args` has to contain `--standalone`, whose place the server's address takes.
  return {
    args: args.toSpliced(args.indexOf('--standalone'), 1, '--server', server.address),
    env: { ...env, OPENCODE_PASSWORD: server.password },
  };
}

interface Server {
  address: string;
  password: string;
}

async function startServer({ env, own, program, project, signal }: Launch): Promise<Server | undefined> {
  const child = startChild(program, ['serve', '--port', '0', '--hostname', '127.0.0.1'], {
    cwd: project,
    env,
    signal,
    graceMs: 500,
  });
  // Handed over before the first wait, so the server also ends when the start fails later on.
  own(child.end);
  child.stdin.end();
  let said = '';
  let limit: NodeJS.Timeout | undefined;
  // The first to settle counts: both words heard, the time limit or the end of the child. A string
  // stands for a failure and says which.
  const end = await new Promise<Server | string>((settle) => {
    const hear = (chunk: Buffer) => {
      if (said.length < 65_536) said += chunk.toString();
      // All that was said so far is searched, since a chunk can end in the middle of a line. The
      // space required after each value keeps half an address from being taken for a whole one.
      const [address, password] = [/listening on (\S+)\s/, /password (\S+)\s/].map((words) => words.exec(said)?.[1]);
      if (address && password) settle({ address, password });
    };
    for (const output of [child.stdout, child.stderr]) output?.on('data', hear);
    limit = setTimeout(settle, Number(env.VNA_OPENCODE_BANNER_MS) || limits.bannerMs, 'no-banner');
    void child.ended.then(({ failure }) => settle(failure ? 'spawn-error' : 'exited'));
  }).finally(() => clearTimeout(limit));
  if (typeof end !== 'string') return end;
  await child.end();
  // An abort ends the child as well, and must not be noted as a server that failed.
  signal.throwIfAborted();
  // The password can have been printed although no address came, so it is masked before the text
  // is cut and noted.
  const words = said.replace(/password \S+/, 'password …').slice(0, 300);
  noteError(new Error(`OpenCode's private server did not start: ${words}`), 'opencodeServe', { serve_end: end });
  return undefined;
}

async function toolStatus({ address, password }: Server, signal: AbortSignal) {
  try {
    const headers = { authorization: `Basic ${Buffer.from(`opencode:${password}`).toString('base64')}` };
    const answer = await request(`${address}/api/mcp`, { headers, signal, timeoutMs: limits.askMs });
    const { data } = parseObject((await readBody(answer, 1 << 20)).toString()) ?? {};
    if (!Array.isArray(data)) return 'pending';
    if (!data.length) return 'empty';
    return listOf(data).some(({ status }) => fieldsOf(status)?.status === 'pending') ? 'pending' : 'settled';
  } catch {
    // A failed question counts as pending, so the loop asks again. An abort swallowed here comes
    // out in the wait that follows, which has the same signal.
    return 'pending';
  }
}
