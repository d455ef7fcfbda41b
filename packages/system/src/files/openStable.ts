import { constants, type FileHandle, lstat, open, readlink, realpath } from 'node:fs/promises';
import { resolve } from 'node:path';

import { codeOf } from './retryWhileBusy.ts';

const tries = 5;

/**
 * Opens a plain file so that what is opened is what was looked at: a folder may be replaced by a link at any moment.
 * `check` gets the file's true path and throws when it may not be opened.
 */
export async function openStable(path: string, check?: (truePath: string) => void): Promise<FileHandle> {
  for (let turn = 0; turn < tries; turn++) {
    const truePath = await realpath(path);
    check?.(truePath);
    const file = await openPlain(truePath);
    if (!file) continue;
    try {
      const [opened, named, resolved, isThere] = await Promise.all([
        file.stat({ bigint: true }),
        lstat(truePath, { bigint: true }),
        realpath(truePath),
        liesAt(file, truePath),
      ]);
      if (!opened.isFile()) throw Object.assign(new Error(`${path} is not a file.`), { code: 'EISDIR' });
      // The true path holds no link as long as it resolves to itself.
      const unmoved = resolve(resolved) === resolve(truePath);
      const isNamed = opened.ino === named.ino && opened.dev === named.dev;
      if (unmoved && isNamed && isThere) return file;
    } catch (failure) {
      await file.close();
      if (codeOf(failure) !== 'ENOENT') throw failure;
      continue;
    }
    await file.close();
  }
  throw new Error(`${path} kept changing while it was opened.`);
}

/** A folder that was a link only while the file was opened leaves no trace in its path. Linux knows what was opened. */
async function liesAt(file: FileHandle, path: string): Promise<boolean> {
  return process.platform !== 'linux' || (await readlink(`/proc/self/fd/${file.fd}`)) === path;
}

/** Nothing when the path became a link or went away after it was resolved. Never waits for a pipe's other end. */
async function openPlain(path: string) {
  try {
    return await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0));
  } catch (failure) {
    if (codeOf(failure) === 'ELOOP' || codeOf(failure) === 'ENOENT') return undefined;
    throw failure;
  }
}
