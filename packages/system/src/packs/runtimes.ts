import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { chmod, readdir, rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { basename, dirname, join } from 'node:path';

import { unlessMissing } from '../files/retryWhileBusy.ts';
import { request } from '../http/request.ts';
import { dataFolder } from '../paths/appFolders.ts';
import type { PackProgress } from './downloadChecked.ts';
import { cachedFilmDir, ensureFilmCached, type Pack } from './ensureFilmCached.ts';
import { capitalised } from './packFailure.ts';
import { readPackList, thisComputer } from './packList.ts';

/** Where the app is asked for a tool, with the tool's name behind it. */
export const RUNTIMES_PATH = '/api/runtimes/';

/** Tools that are fetched when first needed. `module`: the folder in the pack that their code is loaded from. */
const runtimes = {
  'sherpa-onnx': { shown: 'the local voice', module: 'sherpa-onnx-node', programs: [] },
  onnxruntime: { shown: 'the cutout tool', module: 'onnxruntime-node', programs: [] },
  agent: { shown: 'the Vantora agent', module: 'vantora-agent', programs: ['bin/vantora-agent'] },
};

export type RuntimeName = keyof typeof runtimes;

export const isRuntime = (name: string): name is RuntimeName => Object.hasOwn(runtimes, name);

export interface RuntimeRequest {
  env?: NodeJS.ProcessEnv;
  signal?: AbortSignal;
  onProgress?: (progress: PackProgress) => void;
}

const packsFolder = (env: NodeJS.ProcessEnv) => join(dataFolder(env), 'runtimes');
/** Apart from the tools: the person can have the models cleared. */
const modelsFolder = (env: NodeJS.ProcessEnv) => join(dataFolder(env), 'voice-models');

/**
 * The folder that a tool's code is loaded from. The app alone writes the cache: a process that was told its address
 * (`VANTORA_APP_URL`) asks it.
 */
export async function ensureRuntime(name: RuntimeName, asked: RuntimeRequest = {}): Promise<string> {
  const { env = process.env, signal, onProgress } = asked;
  const { shown, module, programs } = runtimes[name];
  const list = await readPackList(env);
  const archive = list?.runtimes[name]?.[thisComputer];
  if (!list || !archive) {
    const installed = installedModule(module);
    if (installed) return installed;
    throw new Refusal(`${capitalised(shown)} isn't available for this computer.`);
  }
  const pack = { name: shown, archive };
  const cacheDir = packsFolder(env);
  if (env.VANTORA_APP_URL) {
    const folder = cachedFilmDir(pack, cacheDir) ?? (await askApp(env.VANTORA_APP_URL, name, pack, cacheDir, asked));
    return join(folder, 'node_modules', module);
  }
  const folder = await ensureFilmCached({ pack, cacheDir, baseUrl: list.baseUrl, signal, onProgress });
  const home = join(folder, 'node_modules', module);
  for (const program of programs) await unlessMissing(chmod(join(home, program), 0o755));
  await removeOtherVersions(folder, `${name}-${thisComputer}-`);
  return home;
}

/** What is still to download of a tool; nothing where this computer can have none. */
export async function runtimeBytes(name: RuntimeName, env: NodeJS.ProcessEnv): Promise<number | undefined> {
  const archive = (await readPackList(env))?.runtimes[name]?.[thisComputer];
  if (!archive) return installedModule(runtimes[name].module) === undefined ? undefined : 0;
  return cachedFilmDir({ name, archive }, packsFolder(env)) ? 0 : archive.bytes;
}

/** A tool and the voice model that it works with. `model` is its folder, in the pack of that name. */
export async function ensureModel(
  name: RuntimeName,
  { pack, shown }: { pack: string; shown: string },
  asked: RuntimeRequest,
): Promise<{ runtime: string; model: string }> {
  const { env = process.env, signal, onProgress } = asked;
  const list = await readPackList(env);
  const archive = list?.packs[pack];
  if (!list || !archive) throw new Refusal(`${capitalised(shown)} isn't available for this computer.`);
  const runtime = await ensureRuntime(name, asked);
  const wanted = { pack: { name: shown, archive }, cacheDir: modelsFolder(env), baseUrl: list.baseUrl };
  return { runtime, model: join(await ensureFilmCached({ ...wanted, signal, onProgress }), pack) };
}

function installedModule(name: string): string | undefined {
  try {
    return dirname(createRequire(import.meta.url).resolve(`${name}/package.json`));
  } catch {
    return undefined;
  }
}

async function askApp(app: string, name: RuntimeName, pack: Pack, cacheDir: string, asked: RuntimeRequest) {
  const { signal, onProgress } = asked;
  const address = Object.assign(new URL(app), { pathname: RUNTIMES_PATH + name }); // its query is the proof
  const answer = await request(address, { signal, redirect: 'manual', cache: 'no-store' }).catch((cause: unknown) => {
    signal?.throwIfAborted();
    throw new Refusal(`Couldn't get ${pack.name}: Vantora isn't answering.`, { cause });
  });
  const { error } = ((await answer.json().catch(() => null)) ?? {}) as { error?: unknown };
  const folder = answer.ok && cachedFilmDir(pack, cacheDir);
  if (!folder) throw new Refusal(typeof error === 'string' ? error : `Couldn't get ${pack.name}.`);
  onProgress?.({ received: pack.archive.bytes, total: pack.archive.bytes });
  return folder;
}

/** One that is still in use goes the next time. */
async function removeOtherVersions(current: string, prefix: string): Promise<void> {
  const cache = dirname(current);
  for (const name of await readdir(cache)) {
    if (name.startsWith(prefix) && name !== basename(current))
      await rm(join(cache, name), { recursive: true, force: true }).catch(() => {});
  }
}
