/** The program that moves the mouth of a filmed person, with a Python of its own. A release says which one, to the byte. */
import type { LipPassShot } from '@vantora/making/lips/lipsStage.ts';
import { freeBytesAt } from '@vantora/exports/room.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { ensureFilmCached } from '@vantora/system/packs/ensureFilmCached.ts';
import { ensureModelFiles } from '@vantora/system/packs/modelFiles.ts';
import { type PackList, thisComputer } from '@vantora/system/packs/packList.ts';
import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ensureUv, makeMediaVenv, platforms, pythonOf } from './mediaTools.ts';

const shown = 'The lip pass';
const packName = 'lip-pass';
const faceFinder = 'yunet';
/**
 * The list may name models for other uses; those are neither counted for space nor fetched.
 */
const isOurs = (id: string) => id === faceFinder || id.startsWith(`${packName}-`);

interface LipPassRequest {
  /** As it is shipped, with `locks/PLATFORM.txt` in it. */
  source: Folder;
  list: PackList | undefined;
  say: (stage: string) => void;
  signal: AbortSignal;
}

export interface LipPassSetup {
  python: string;
  /** `lip_pass.py` lies in it. */
  code: Folder;
  /** The model that finds faces. */
  yunet: string;
}

/**
 * Answers the platform with `lock` changed from a bare name to a full path: `linux-x64` becomes
 * `locks/linux-x64.txt` under the source. It is undefined where the computer isn't in the table or
 * the file wasn't shipped.
 */
const lockIn = (source: Folder) => {
  const platform = platforms[thisComputer];
  const lock = platform && join(source, 'locks', `${platform.lock}.txt`);
  return lock && existsSync(lock) ? { ...platform, lock } : undefined;
};

/** Whether this version has one for this computer. */
export const hasLipPass = ({ list, source }: Pick<LipPassRequest, 'list' | 'source'>): boolean =>
  Boolean(lockIn(source) && list?.packs[packName] && list.models[faceFinder]);

/** Each step skips what is there already. */
export async function installLipPass(
  data: Folder,
  { list, say, signal, source }: LipPassRequest,
): Promise<LipPassSetup> {
  const platform = lockIn(source);
  const archive = list?.packs[packName];
  if (!platform || !list || !archive) throw new Refusal(`${shown} isn't available for this computer.`);
  const folder = join(data, packName);
  const [env, models] = [join(folder, 'env'), join(folder, 'models')];
  const ids = Object.keys(list.models).filter(isOurs);
  // One install at a time for this data folder. Whoever waited for the lock then finds the steps
  // done and skips through them.
  return withFileLock(join(folder, 'install'), async () => {
    say('checking space');
    const bytes = archive.bytes + ids.reduce((sum, id) => sum + list.models[id]!.bytes, 0);
    // A positive number is what is lacking. With 1 GB to download and 2 GB free, 3 - 2 leaves 1 GB
    // short, and the install is refused.
    const more = 3 * bytes - (await freeBytesAt(data));
    // The models are fetched last, so this file shows that an earlier install got past the
    // environment and the code. A full disk then no longer stands in the way of a repeat call.
    const isInstalled = existsSync(join(models, list.models[faceFinder]!.file));
    if (!isInstalled && more > 0)
      throw new Refusal(
        `${shown} needs ${fileSize(more, Math.ceil)} more room on this disk. Free up space, then try again.`,
      );
    say('getting its installer');
    const uv = await ensureUv(data, platform.target, { name: shown, releases: list.uv, signal });
    say('installing its Python tools');
    // `platform.lock` is the full path from `lockIn` here. With `--no-deps` only what the lock
    // file lists is installed.
    await makeMediaVenv({ uv, data, signal }, env, platform.lock, '--no-deps');
    say('getting LivePortrait');
    const pack = { name: 'LivePortrait', archive };
    const code = await ensureFilmCached({ pack, cacheDir: folder, baseUrl: list.baseUrl, signal });
    say('getting its models (about 640 MB)');
    if (!(await ensureModelFiles(models, ids, { manifest: list, name: 'the lip pass', signal })))
      signal.throwIfAborted();
    return { python: pythonOf(env), code, yunet: join(models, list.models[faceFinder]!.file) };
  });
}

/** Answers what it has measured. */
export async function runLipPass(
  { code, python, yunet }: LipPassSetup,
  { driving, gain, metrics, out, signal, source, timeoutMs }: LipPassShot,
): Promise<unknown> {
  signal.throwIfAborted();
  const files = ['--source', source, '--driving', driving, '--out', out, '--metrics', metrics];
  // Lets PyTorch run on the processor those operations that its Apple GPU backend lacks, where it
  // would otherwise stop with an error.
  const env = { ...process.env, PYTORCH_ENABLE_MPS_FALLBACK: '1' };
  try {
    // The script's result comes back through the metrics file; what it prints is used only to
    // explain a failure.
    await runFile(python, [join(code, 'lip_pass.py'), ...files, '--gain', String(gain), '--yunet', yunet], {
      ...{ cwd: code, env, signal, timeoutMs },
    });
  } catch (failure) {
    if (!(failure instanceof RunFailure)) throw failure;
    const { code: exit, reason, signal: endedBy, stderr, stdout } = failure;
    // The code lets a caller tell a timeout from a crash without reading the sentence.
    if (reason === 'timeout')
      throw Object.assign(new Refusal('The lip pass ran past its time and was stopped.', { cause: failure }), {
        code: 'LIP_TIMEOUT',
      });
    // A process ended by a signal has no exit code, so the signal's name stands in. Output is cut
    // to its last 500 characters, with stderr at the end: exit 3 after printing "too much" gives
    // "The lip pass exited 3: too much".
    throw new Error(`The lip pass exited ${exit ?? endedBy}: ${(stdout + stderr).slice(-500)}`, { cause: failure });
  }
  return JSON.parse(await readFile(metrics, 'utf8')) as unknown;
}
