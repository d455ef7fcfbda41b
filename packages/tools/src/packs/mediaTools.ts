/** The Python tools for media, with a Python of their own: nothing of the computer's is used or changed. */
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { hashOf } from '@vantora/system/packs/downloadChecked.ts';
import { ensureModelFiles } from '@vantora/system/packs/modelFiles.ts';
import { type PackList, thisComputer } from '@vantora/system/packs/packList.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { freeBytesAt } from '@vantora/exports/room.ts';
import { existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * Part of the folder name in `ensureUv`, so another version is fetched into a folder of its own.
 */
const UV_VERSION = '0.11.24';
/**
 * The mark in `makeMediaVenv` holds only the lock file's digest, so a venv that is already marked
 * keeps its Python until its lock file changes.
 */
const PYTHON_VERSION = '3.12.13';
const NEEDED_BYTES = 2e9;
const isWindows = process.platform === 'win32';

/** By computer: what uv calls its build, and the lock file that the app brings along. */
export const platforms: Record<string, { target: string; lock: string } | undefined> = {
  'linux-x64': { target: 'x86_64-unknown-linux-gnu', lock: 'linux-x64' },
  'darwin-arm64': { target: 'aarch64-apple-darwin', lock: 'macos-arm64' },
  'darwin-x64': { target: 'x86_64-apple-darwin', lock: 'macos-x64' },
  'win32-x64': { target: 'x86_64-pc-windows-msvc', lock: 'windows-x64' },
};

export interface MediaToolsRequest {
  /** As a sentence calls what needs them: "Reading a reference". */
  name: string;
  /** The package `vna-media` as it is shipped, with `locks/PLATFORM.txt` in it. */
  source: Folder;
  /**
   * May be undefined; that matters only while uv isn't unpacked yet, since `ensureUv` looks for
   * the program first.
   */
  releases: PackList['uv'];
  say: (stage: string) => void;
  signal: AbortSignal;
}

/** For calls of uv. */
export interface Uv {
  uv: string;
  data: Folder;
  signal: AbortSignal;
}

const toolsIn = (data: Folder) => join(data, 'uv-tools');
export const pythonOf = (venv: Folder) => join(venv, isWindows ? 'Scripts/python.exe' : 'bin/python');
export const mediaPython = (data: Folder) => pythonOf(join(toolsIn(data), 'venv'));

export async function installMediaTools(data: Folder, asked: MediaToolsRequest): Promise<Uv> {
  const { name, source, say, signal } = asked;
  const platform = platforms[thisComputer];
  const lock = platform && join(source, 'locks', `${platform.lock}.txt`);
  if (!lock || !existsSync(lock)) throw new Refusal(`${name} isn't available for this computer.`);
  const venv = join(toolsIn(data), 'venv');
  const mark = join(venv, '.vna-media-installed');
  // The mark is read inside the lock, so a second caller waits and then sees what the first one
  // installed.
  return withFileLock(mark, async () => {
    const wanted = await digestOf(lock);
    // The mark holds the digest of the lock file it was made from. Installing with lock "one"
    // twice does the work once; changing it to "two" does it again.
    const isInstalled = (await unlessMissing(readFile(mark, 'utf8'))) === wanted;
    say('checking space');
    // Positive when room is lacking: with 1.5e9 bytes free, 5e8 are missing. An install that is
    // already complete isn't held to this.
    const more = NEEDED_BYTES - (await freeBytesAt(data));
    if (!isInstalled && more > 0)
      throw new Refusal(
        `${name} needs ${fileSize(more, Math.ceil)} more room on this disk. Free up space, then try again.`,
      );
    say('getting its installer');
    // Comes before the early return because the caller gets uv's path either way, and this uv
    // version may not be there yet.
    const tools = { uv: await ensureUv(data, platform.target, asked), data, signal };
    if (isInstalled) return tools;
    say('installing its video tools');
    await makeMediaVenv(tools, venv, lock);
    // All that it needs stands in the lock file, with hashes.
    const own = ['--no-deps', '--reinstall-package', 'vna-media', source];
    // Without `--reinstall-package`, uv could keep the copy already in the venv when the package's
    // version number hasn't changed.
    await runUv(tools, ['pip', 'install', '--python', pythonOf(venv), ...own]);
    // Only the downloads go. The `python` folder beside them must stay, as the venv runs on the
    // interpreter in it.
    await rm(join(toolsIn(data), 'cache'), { recursive: true, force: true });
    // Written last, so an install that broke off isn't taken for complete and is done again on the
    // next call.
    await writeWhole(mark, wanted);
    return tools;
  });
}

export async function ensureUv(
  data: Folder,
  target: string,
  { name, releases, signal }: Pick<MediaToolsRequest, 'name' | 'releases' | 'signal'>,
): Promise<string> {
  const folder = join(toolsIn(data), `uv-${UV_VERSION}`);
  const home = join(folder, `uv-${target}`);
  const program = join(home, isWindows ? 'uv.exe' : 'uv');
  // Being there is proof enough: the rename below puts the folder in place only after `tar` has
  // finished.
  if (existsSync(program)) return program;
  const build = releases?.builds[thisComputer];
  if (!releases || !build) throw new Refusal(`${name} isn't available for this computer.`);
  // Presents the one build as a model list with a single entry, so that the model downloader can
  // fetch it.
  const manifest = { baseUrl: releases.baseUrl, models: { uv: build } };
  await ensureModelFiles(folder, ['uv'], { manifest, name: 'the installer of the media tools', signal });
  signal.throwIfAborted();
  const unfinished = join(folder, 'extracting');
  try {
    // A run that was killed may have left this folder behind, and `mkdir` would fail on it.
    await rm(unfinished, { recursive: true, force: true });
    await mkdir(unfinished);
    await runFile('tar', ['-xf', join(folder, build.file), '-C', unfinished], { signal });
    await rm(home, { recursive: true, force: true });
    // The Windows archive has its files at the top, so the extraction folder itself becomes the
    // home. The others wrap them in a `uv-TARGET` folder, which is moved out.
    await rename(isWindows ? unfinished : join(unfinished, `uv-${target}`), home);
  } finally {
    await rm(unfinished, { recursive: true, force: true });
  }
  return program;
}

/** Does nothing while the venv is that of this lock file. */
export async function makeMediaVenv(tools: Uv, venv: Folder, lock: string, ...more: string[]) {
  const mark = join(venv, '.vna-media-lock');
  const wanted = await digestOf(lock);
  if ((await unlessMissing(readFile(mark, 'utf8'))) === wanted) return;
  // `--allow-existing` lets uv work on a venv left by an older lock file or a broken install.
  await runUv(tools, ['venv', '--managed-python', '--python', PYTHON_VERSION, '--allow-existing', venv]);
  // Each package must match a hash in the lock file and come prebuilt, so no package's build
  // script runs on this computer.
  await runUv(tools, [
    'pip',
    'install',
    '--python',
    pythonOf(venv),
    '--require-hashes',
    '--no-build',
    ...more,
    '-r',
    lock,
  ]);
  await writeWhole(mark, wanted);
}

function runUv({ uv, data, signal }: Uv, args: readonly string[]) {
  // Keeps uv's cache and its Pythons under the app's data. These values are spread after
  // `process.env`, so they win over the person's own, and `UV_NO_CONFIG` keeps uv from reading
  // configuration files.
  const own = { UV_CACHE_DIR: join(toolsIn(data), 'cache'), UV_PYTHON_INSTALL_DIR: join(toolsIn(data), 'python') };
  return runFile(uv, args, { signal, env: { ...process.env, ...own, UV_NO_CONFIG: '1' } });
}

const digestOf = async (file: string) => (await hashOf(file)).digest('hex');

/** What the reference tool needs to reach the gateway. The token stands in its environment alone, and joins `issued`. */
export async function omniRefProviderConfig(
  folder: Folder,
  gateway: { origin: string; issueToken: () => Promise<string> } | undefined,
  issued: string[],
): Promise<NodeJS.ProcessEnv> {
  if (!gateway) return {};
  const file = join(folder, 'omni-ref-zentrik.json');
  // The file names the environment variable that holds the token, not the token.
  const zentrik = { base_url: gateway.origin, credential_env: 'OMNI_REF_ZENTRIK_TOKEN', enabled: true };
  await writeJson(file, { name: 'vantora-desktop', providers: { zentrik } });
  const token = await gateway.issueToken();
  // Recorded before the token is handed out. The file is written earlier still, so a failed write
  // means no token was issued.
  issued.push(token);
  return { OMNI_REF_PROVIDER_CONFIG: file, OMNI_REF_ZENTRIK_TOKEN: token };
}
