import { realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

/** These systems' disks take two spellings in other letter case for one name. */
const ignoresCase = process.platform === 'darwin' || process.platform === 'win32';

/** One spelling per path: absolute, without "..", doubled or closing slashes. Links stay as they are. */
export function normalize(path: string): string {
  const absolute = resolve(path);
  return process.platform === 'win32' ? absolute.replace(/^[a-z]:/, (drive) => drive.toUpperCase()) : absolute;
}

/** Equal for two spellings of one path; only for comparing, not for opening. */
export function pathKey(path: string): string {
  return ignoresCase ? foldName(normalize(path)) : normalize(path);
}

/** Equal for all ways to one file or folder, links included, also before it is made. */
export function realPathKey(path: string): string {
  const absolute = normalize(path);
  try {
    return pathKey(realpathSync.native(absolute));
  } catch {
    const parent = dirname(absolute);
    return parent === absolute ? pathKey(absolute) : pathKey(join(realPathKey(parent), basename(absolute)));
  }
}

/** Two project names with one key count as taken, on every system: projects travel between computers. */
export function projectNameKey(name: string): string {
  return foldName(name.trim().replace(/[. ]+$/, ''));
}

function foldName(name: string) {
  return name.normalize('NFC').toLowerCase();
}
