import {
  appendFile,
  constants,
  copyFile,
  type FileHandle,
  lstat,
  mkdir,
  open,
  readdir,
  realpath,
  rename,
  rm,
  writeFile,
} from 'node:fs/promises';
import { isAbsolute, join, relative, sep } from 'node:path';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { appending, jsonText } from './jsonFile.ts';
import { openStable } from './openStable.ts';
import { codeOf, retryWhileBusy, unlessMissing } from './retryWhileBusy.ts';
import { type WriteOptions, replaceIn } from './writeWhole.ts';

/**
 * The absolute path of a project's file. Refuses names that lead out of the project, also by a link. The answer holds
 * for this moment: to read or write what a stranger named, use `openInside` and `writeInside`.
 */
export async function insideProject(project: string, path: string): Promise<string> {
  const names = namesOf(path);
  const root = await realpath(project);
  // What is not there yet lies where its nearest existing folder lies.
  for (let count = names.length; count > 0; count--) {
    const truePath = await unlessMissing(realpath(join(root, ...names.slice(0, count))));
    if (truePath === undefined) continue;
    refuseOutside(root, truePath, path);
    break;
  }
  return join(project, ...names);
}

/** Opens a project's file for reading, proof against a folder that is swapped for a link meanwhile. */
export async function openInside(project: string, path: string): Promise<FileHandle> {
  const file = join(project, ...namesOf(path));
  const root = await realpath(project);
  return openStable(file, (truePath) => refuseOutside(root, truePath, path)).catch(async (failure: unknown) => {
    await insideProject(project, path); // nobody learns what is missing outside
    throw failure;
  });
}

export async function readInside(project: string, path: string): Promise<Buffer> {
  const file = await openInside(project, path);
  try {
    return await file.readFile();
  } finally {
    await file.close();
  }
}

/** Writes a project's file whole, never through a link. Missing folders are made. Answers the absolute path. */
export async function writeInside(
  project: string,
  path: string,
  content: string | Uint8Array,
  options: WriteOptions = {},
): Promise<string> {
  const names = namesOf(path);
  return inFolder(project, names.slice(0, -1), path, async (folder) => {
    const write = (temporary: string) => writeFile(temporary, content, { flag: 'wx', mode: options.mode });
    await replaceIn(folder, names.at(-1)!, write, options);
    return join(project, ...names);
  });
}

export async function writeJsonInside(
  project: string,
  path: string,
  value: unknown,
  options?: WriteOptions,
): Promise<string> {
  return writeInside(project, path, jsonText(value), options);
}

/** Adds to the end of a project's file in one write, never through a link. */
export async function appendInside(project: string, path: string, text: string): Promise<void> {
  const names = namesOf(path);
  const append = (folder: string) => appendFile(join(folder, names.at(-1)!), text, { flag: appending });
  await inFolder(project, names.slice(0, -1), path, append);
}

/** For content that another program or a stream writes: `write` makes the file whose absolute path it is given. */
export async function replaceUnder(
  project: string,
  path: string,
  write: (temporary: string) => Promise<unknown>,
  options: WriteOptions = {},
): Promise<string> {
  const names = namesOf(path);
  return inFolder(project, names.slice(0, -1), path, async (folder) => {
    await replaceIn(folder, names.at(-1)!, write, options, join(project, ...names.slice(0, -1)));
    return join(project, ...names);
  });
}

/**
 * Puts a finished file or folder of the app's own into a project, never through a link. A folder that is there already
 * keeps what else it holds. From another disk it is copied, and `source` stays.
 */
export async function moveInside(project: string, path: string, source: string): Promise<void> {
  const names = namesOf(path);
  const name = names.at(-1)!;
  await inFolder(project, names.slice(0, -1), path, async (folder) => {
    try {
      await retryWhileBusy(() => rename(source, join(folder, name)));
    } catch (failure) {
      if (!['EXDEV', 'ENOTEMPTY', 'EEXIST', 'ENOTDIR'].includes(codeOf(failure) ?? '')) throw failure;
      if ((await lstat(source)).isFile())
        return replaceIn(folder, name, (temporary) => copyFile(source, temporary, constants.COPYFILE_EXCL));
      for (const entry of await readdir(source)) await moveInside(project, `${path}/${entry}`, join(source, entry));
    }
  });
}

export async function mkdirInside(project: string, path: string): Promise<string> {
  const names = namesOf(path);
  return inFolder(project, names, path, () => Promise.resolve(join(project, ...names)));
}

/** Removes a project's file or folder, never through a link. Of a link the link itself goes. */
export async function removeInside(project: string, path: string): Promise<void> {
  const names = namesOf(path);
  const remove = (folder: string) => rm(join(folder, names.at(-1)!), { recursive: true, force: true });
  await unlessMissing(inFolder(project, names.slice(0, -1), path, remove, { make: false }));
}

/** Only Windows reads "A: end.mov" as a file of another drive. */
const elsewhere = process.platform === 'win32' ? /^(?:[/\\]|[a-z]:)/i : /^(?:[/\\]|[a-z]:[/\\])/i;

/** The names that a path inside a project is made of. Both kinds of slashes separate, on every system. */
function namesOf(path: string): string[] {
  const names = path.split(/[/\\]/).filter((name) => name !== '' && name !== '.');
  const leadsOut = isAbsolute(path) || elsewhere.test(path) || names.includes('..') || path.includes('\0');
  if (leadsOut || !names.length) throw new Refusal(`${JSON.stringify(path)} is not a path inside the project.`);
  return names;
}

function refuseOutside(root: string, truePath: string, path: string) {
  const way = relative(root, truePath);
  if (way === '..' || way.startsWith(`..${sep}`) || isAbsolute(way)) {
    throw new Refusal(`${JSON.stringify(path)} leads out of the project.`);
  }
}

/**
 * Does `work` in a folder of the project. Linux can name an open folder, so there the work stays in the folder that was
 * checked, whatever becomes of its path; elsewhere each folder is checked right before.
 */
async function inFolder<Result>(
  project: string,
  names: string[],
  path: string,
  work: (folder: string) => Promise<Result>,
  { make = true } = {},
): Promise<Result> {
  const binds = process.platform === 'linux';
  let folder = await realpath(project);
  let place = project;
  let held: FileHandle | undefined;
  try {
    for (const name of ['', ...names]) {
      const next = join(folder, name);
      if (name && make) await mkdir(next).catch(unlessThere);
      const isFolder = await lstat(next).then((entry) => entry.isDirectory());
      if (!isFolder) throw goesThroughLink(path);
      if (!binds) {
        folder = next;
        continue;
      }
      const opened = await open(next, constants.O_RDONLY | constants.O_DIRECTORY | constants.O_NOFOLLOW).catch(
        (failure) => {
          throw codeOf(failure) === 'ELOOP' || codeOf(failure) === 'ENOTDIR' ? goesThroughLink(path) : failure;
        },
      );
      await held?.close();
      held = opened;
      folder = `/proc/self/fd/${opened.fd}`;
      place = join(place, name);
    }
    return await work(folder);
  } catch (failure) {
    throw withPlace(failure, folder, place);
  } finally {
    await held?.close();
  }
}

/** A failure tells where in the project it was, not by which number the folder was open. */
function withPlace(failure: unknown, folder: string, place: string): unknown {
  const { path, message } = failure as NodeJS.ErrnoException;
  if (!path?.startsWith('/proc/self/fd/') || !path.startsWith(folder)) return failure;
  return Object.assign(failure as Error, {
    path: place + path.slice(folder.length),
    message: message.replaceAll(folder, place),
  });
}

function goesThroughLink(path: string) {
  return new Refusal(`${JSON.stringify(path)} goes through a link: a folder of the project is a link.`);
}

function unlessThere(failure: unknown) {
  if (codeOf(failure) !== 'EEXIST') throw failure;
}
