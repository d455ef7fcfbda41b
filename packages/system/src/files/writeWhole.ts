import { randomUUID } from 'node:crypto';
import { constants, link, lstat, mkdir, open, realpath, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';

import { codeOf, retryWhileBusy, unlessMissing } from './retryWhileBusy.ts';

export interface WriteOptions {
  /** Permissions of a new file. An existing one keeps its own. */
  mode?: number;
  /** Fails with `EEXIST` rather than replace a file. */
  exclusive?: boolean;
  /** Runs when all that takes its time is done, right before the file takes its place. What it throws leaves the old one. */
  check?: () => Promise<unknown>;
}

/**
 * Replaces a file in one step: a reader, also after a power cut, finds the old content or the new one, never a part.
 * Where the path is a link, the file that it names is replaced. Missing folders are made, but never a project's own.
 */
export async function writeWhole(
  path: string,
  content: string | Uint8Array,
  options: WriteOptions = {},
): Promise<void> {
  await replaceWhole(path, (temporary) => writeFile(temporary, content, { flag: 'wx', mode: options.mode }), options);
}

/** The same for content that somebody else writes: `write` makes the file that it is given the name of. */
export async function replaceWhole(
  path: string,
  write: (temporary: string) => Promise<unknown>,
  options: WriteOptions = {},
): Promise<void> {
  const target = options.exclusive ? path : await unlessMissing(realpath(path), path);
  await makeFolders(dirname(target));
  await replaceIn(dirname(target), basename(target), write, options);
}

/**
 * With all above it. But a folder that holds `.vantora` is a project: one that was moved or thrown away must not come back
 * as an empty shell because a record of it is written late. That fails with `ENOENT`.
 */
export async function makeFolders(folder: string): Promise<void> {
  const records = /^(.*)[/\\]\.vantora(?=$|[/\\])/.exec(folder);
  if (!records) {
    await mkdir(folder, { recursive: true });
    return;
  }
  // One by one: the project may be moved at this very moment.
  const project = records[1]!;
  let made = project || '/';
  for (const name of folder.slice(project.length).split(/[/\\]/).filter(Boolean)) {
    made = join(made, name);
    await mkdir(made).catch((failure: unknown) => {
      if (codeOf(failure) !== 'EEXIST') throw failure;
    });
  }
}

/**
 * Replaces the entry `name` of a folder, a link as well. `reach` is the folder's name for whoever writes, when
 * `folder` is one that only this process can use.
 */
export async function replaceIn(
  folder: string,
  name: string,
  write: (temporary: string) => Promise<unknown>,
  { check, exclusive = false }: WriteOptions = {},
  reach = folder,
): Promise<void> {
  const target = join(folder, name);
  // Programs read the kind of a file from its ending, so the temporary one keeps it.
  const temporaryName = `.${randomUUID()}.tmp${extname(name)}`;
  const temporary = join(folder, temporaryName);
  try {
    await write(join(reach, temporaryName));
    const before = await unlessMissing(lstat(target));
    const file = await open(temporary, flushable);
    try {
      if (before?.isFile()) await file.chmod(before.mode & 0o7777);
      await file.sync();
    } finally {
      await file.close();
    }
    await check?.();
    if (exclusive) await placeNew(temporary, target);
    else await retryWhileBusy(() => rename(temporary, target));
  } finally {
    await rm(temporary, { force: true }).catch(() => {});
  }
}

/** Whether a name is that of a file which is still being written: listings and watches leave it out. */
export function isTemporaryName(name: string): boolean {
  return /^\.[\da-f]{8}-[\da-f-]{27}\.tmp(\.|$)/.test(name);
}

/** Windows flushes only what may be written; elsewhere the copy of a protected file can be flushed too. */
const flushable = process.platform === 'win32' ? 'r+' : constants.O_RDONLY | constants.O_NOFOLLOW;

/** A hard link never replaces a file, which a rename would. */
async function placeNew(temporary: string, target: string) {
  try {
    await link(temporary, target);
  } catch (failure) {
    if (codeOf(failure) === 'EEXIST') throw failure;
    // A file system without hard links, as on many memory sticks.
    if (await unlessMissing(lstat(target)))
      throw Object.assign(new Error(`EEXIST: ${target} exists.`), { code: 'EEXIST' });
    await retryWhileBusy(() => rename(temporary, target));
  }
}
