import { cp, chmod, mkdir, mkdtemp, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { versionOfFile } from '@vantora/system/files/contentVersion.ts';
import { codeOf, retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { unpackZip } from '@vantora/system/files/zip/unpackZip.ts';
import { download } from '@vantora/system/http/download.ts';
import { markFailure, marksOf } from '@vantora/system/reports/markFailure.ts';

/** One build of the browser for one system, byte for byte. */
export interface BrowserPin {
  /** As in "156.0.7100.3". */
  build: string;
  /** The folder of the archive that holds it. */
  folder: string;
  /** The program, in that folder. */
  program: string;
  /** SHA-256 of every file, by its path with "/". */
  files: Record<string, string>;
  /** The archive's name on the mirror, its size and its SHA-256. */
  key: string;
  bytes: number;
  sha256: string;
}

/** Systems leave them in any folder that was shown, and the browser writes its log beside itself. */
const skippable = ['.DS_Store', 'Thumbs.db', 'desktop.ini', 'debug.log'];
/** Nothing has come for so long: the download is blocked. A slow line takes its time. */
const stallMs = 20 * 60_000;

/**
 * The app's own copy of the browser that records films, so that a film looks the same on every computer. `root` holds one
 * build, checked, or none.
 */
export function createPinnedCopy({ root, pin, mirror }: { root: string; pin: BrowserPin; mirror: string }) {
  const place = join(root, pin.build, pin.folder);
  let settling: Promise<string> | undefined;
  let program: string | undefined;

  async function fetchInto(staging: string, signal?: AbortSignal): Promise<string> {
    const zip = join(staging, 'browser.zip');
    const stalled = new AbortController();
    const blocked = Object.assign(new Error('Nothing arrives.'), { reason: 'timeout' });
    const stall = setTimeout(() => stalled.abort(blocked), stallMs);
    await download(mirror + pin.key, zip, {
      maxBytes: pin.bytes,
      patient: true,
      signal: AbortSignal.any([stalled.signal, ...(signal ? [signal] : [])]),
      onProgress: () => void stall.refresh(),
    })
      .catch((cause: Error & { reason?: string; status?: number }) => {
        if (cause.reason === 'too-large') throw damaged({ own_copy_damage: 'zip' });
        if (codeOf(cause) || signal?.aborted) throw cause;
        const sentence = `The browser download failed${cause.status ? ` (HTTP ${cause.status})` : ''}.`;
        throw markFailure(new Refusal(sentence, { cause }), { own_copy_failure: 'download' });
      })
      .finally(() => clearTimeout(stall));
    if ((await versionOfFile(zip)) !== `"${pin.sha256}"`) throw damaged({ own_copy_damage: 'zip' });
    await unpackZip(zip, join(staging, 'unpacked'));
    const copy = join(staging, 'unpacked', pin.folder);
    const found = await differences(copy, pin);
    if (found) throw damaged({ own_copy_damage: 'unpacked', ...found });
    for (const file of Object.keys(pin.files)) await chmod(join(copy, file), 0o755);
    return copy;
  }

  /** A copy of the same build that is on this computer already saves the download. */
  async function copyInto(staging: string, near: string | undefined): Promise<string | undefined> {
    if (!near || basename(dirname(near)) !== basename(pin.folder) || (await differences(dirname(near), pin)))
      return undefined;
    const copy = join(staging, 'copied');
    await cp(dirname(near), copy, { recursive: true, dereference: true });
    return (await differences(copy, pin)) ? undefined : copy;
  }

  async function settle(near: string | undefined, signal?: AbortSignal): Promise<string> {
    if (await differences(place, pin)) {
      program = undefined;
      await mkdir(root, { recursive: true });
      const staging = await mkdtemp(join(root, '.staging-'));
      try {
        const copy = (await copyInto(staging, near)) ?? (await fetchInto(staging, signal));
        await rm(join(root, pin.build), { recursive: true, force: true });
        await mkdir(dirname(place), { recursive: true });
        await retryWhileBusy(() => rename(copy, place));
      } finally {
        await remove(staging);
      }
      for (const name of await readdir(root)) if (name !== pin.build) await remove(join(root, name));
    }
    return (program = join(place, pin.program));
  }

  return {
    /** Once it is known to be in place. */
    program: () => program,

    /** Answers its program. `near`: a browser of this computer that may be the same build. A failure's marks say what kind it is. */
    settle(near?: string, signal?: AbortSignal): Promise<string> {
      return (settling ??= settle(near, signal)
        .catch((failure: unknown) => {
          const byCode: Record<string, string> = {
            EACCES: 'access',
            EPERM: 'access',
            EROFS: 'access',
            ENOSPC: 'space',
          };
          const kind = marksOf(failure).own_copy_failure ?? byCode[codeOf(failure) ?? ''] ?? 'other';
          throw markFailure(failure, { own_copy_failure: kind });
        })
        .finally(() => (settling = undefined)));
    },
  };
}

/** Which browser records, for reports. `own`: the one that a setting names. */
export function browserFacts(pinned: BrowserPin | undefined, own: string | undefined) {
  const major = Number(pinned ? pinned.build.split('.')[0] : /[-_ ](\d{1,3})(?:\.\d+){3}[/\\]/.exec(own ?? '')?.[1]);
  return { browser_kind: pinned ? 'pinned' : own ? 'own_path' : 'system', ...(major > 0 && { browser_major: major }) };
}

const remove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});

function damaged(facts: object) {
  return markFailure(new Refusal('The browser download was damaged.'), { own_copy_failure: 'pin', ...facts });
}

/** Nothing when the folder holds the build and no more. */
async function differences(folder: string, { files }: BrowserPin) {
  const entries = await unlessMissing(readdir(folder, { recursive: true, withFileTypes: true }), []);
  const missing = new Set(Object.keys(files));
  let [changed, extra] = [0, 0];
  for (const entry of entries) {
    if (entry.isDirectory()) continue;
    const path = join(entry.parentPath, entry.name);
    const name = relative(folder, path).split(sep).join('/');
    if (entry.isFile() && missing.delete(name)) changed += Number((await versionOfFile(path)) !== `"${files[name]}"`);
    else extra += Number(!entry.isFile() || !skippable.includes(entry.name));
  }
  if (!missing.size && !changed && !extra) return undefined;
  return { own_copy_missing: missing.size, own_copy_changed: changed, own_copy_extra: extra };
}
