import { isHardCutsPath } from '@vantora/core/facts/blends.ts';
import { foreignFolders } from '@vantora/system/files/foreignFolders.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { heldByAnotherProgram, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { lstat, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { factsOf, type FileFacts } from './fileFacts.ts';
import {
  areMany,
  factsFrom,
  isBig,
  noteSize,
  pathsOf,
  readManyFacts,
  walkBig,
  type ManyFacts,
  type WalkKind,
} from './manyFiles.ts';

/** The app's own records beside a film. */
export const sideFolder = '.vantora';

/** Neither part of the film nor of its history. */
const leftOutFolders = new Set(
  [...foreignFolders, '.claude', '.codex', '.agents', '.waveform-cache', '.thumbnails'].map((name) =>
    name.toLowerCase(),
  ),
);
export const protectedFolders = [sideFolder, ...leftOutFolders];
const foreignFiles = new Set(['.DS_Store', 'Thumbs.db', 'desktop.ini']);

/** The project's manifest: its name and dates are no content of the film, and going back must not change them. */
const manifests = new Set(['project.json', 'vantora.json', 'meta.json']);

/** A storyboard as the pages of reviews show it, made of its text whenever the project is sent. */
export const derivedBoard = 'boards/storyboard.json';

/** Which files came from somebody else, as told to the person's other computers. */
export const receivedMark = '.media/received.json';
const derivedFiles = new Set([derivedBoard, receivedMark]);
/** Written anew whenever the project is sent: no version of it is anybody's work. */
export const isDerived = (path: ProjectPath): boolean => derivedFiles.has(path);

/** Finished films: large, and made anew at any time. */
const rendersFolder = 'renders';

/** Whether files below this path may be changed in the person's name: other programs rely on the rest. */
export function isProtected(path: ProjectPath): boolean {
  // On most disks ".GIT" is the same folder.
  const names = path.toLowerCase().split('/');
  return names.some((name) => protectedFolders.includes(name));
}

export function isListed(path: ProjectPath): boolean {
  const name = path.slice(path.lastIndexOf('/') + 1);
  return !isProtected(path) && !foreignFiles.has(name) && !isTemporaryName(name);
}

/** Whether a file belongs to what the history keeps and brings back. */
export function isRecorded(path: ProjectPath): boolean {
  const isMade = isDerived(path) || isHardCutsPath(path);
  return isListed(path) && !manifests.has(path) && path.split('/')[0] !== rendersFolder && !isMade;
}

/** Nothing for what is no plain file; links are not followed. */
export async function readFacts(project: Folder, path: ProjectPath): Promise<FileFacts | undefined> {
  const facts = await unlessMissing(lstat(join(project, path)));
  return facts?.isFile() ? factsOf(path, facts) : undefined;
}

/** Whether the person has made the file read-only: it is to stay as it is. */
export const isLocked = async (project: Folder, path: ProjectPath) =>
  ((await stat(join(project, path))).mode & 0o222) === 0;

/** Only a Mac finds a file by both ways of writing an accent; elsewhere the name must stay as the disk has it. */
export const spelled = (path: string) => (process.platform === 'darwin' ? path.normalize('NFC') : path);

/** Nothing, too, for what this user may not read or another program holds. */
export const unlessBarred = <Result>(reading: Promise<Result>) =>
  unlessMissing(reading).catch((failure: unknown) => {
    if (!heldByAnotherProgram(failure)) throw failure;
    return undefined;
  });

/** For showing a film, which a folder that may not be read must not keep away. */
export const listReadable = (project: Folder, takes = isListed) => listFiles(project, takes, () => undefined);
export const listReadablePaths = (project: Folder, takes = isListed) => listPaths(project, takes, () => undefined);

export const byName = (a: string, b: string) => (a < b ? -1 : 1);

/**
 * The paths of every file of the project, sorted. What may not be looked into fails the list, unless `onBarred` hears
 * of it.
 */
export async function listPaths(
  project: Folder,
  takes: (path: ProjectPath) => boolean = isListed,
  onBarred?: (path: ProjectPath) => void,
): Promise<ProjectPath[]> {
  const kind = kindOf(takes);
  if (kind && isBig(project)) return [...(await walkAtOnce(project, kind, false, onBarred)).paths];
  const found: ProjectPath[] = [];
  const walk = async (folder: string): Promise<void> => {
    const reading = readdir(join(project, folder), { withFileTypes: true });
    const entries = await unlessMissing(reading).catch((failure: unknown) => {
      if (!folder || !onBarred || !heldByAnotherProgram(failure)) throw failure;
      onBarred(folder);
    });
    const inner: Promise<void>[] = [];
    for (const entry of entries ?? []) {
      const path = spelled(folder ? `${folder}/${entry.name}` : entry.name);
      if (!takes(path)) continue;
      if (entry.isDirectory()) inner.push(walk(path));
      else if (entry.isFile()) found.push(path);
    }
    await Promise.all(inner);
  };
  await walk('');
  if (kind) noteSize(project, found);
  return found.sort(byName);
}

const kindOf = (takes: (path: ProjectPath) => boolean): WalkKind | undefined =>
  takes === isListed ? 'listed' : takes === isRecorded ? 'recorded' : undefined;

interface Walked {
  project: Folder;
  /** The paths as they came from the thread. */
  text: string;
  paths: readonly ProjectPath[];
  files: readonly FileFacts[];
}

/**
 * The latest walk of each kind. One project is walked again and again, and mostly holds what it held: 20,000 new names and
 * records each time would be felt by all that compares them, and by the memory.
 */
const latest = new Map<WalkKind, Walked>();

async function walkAtOnce(
  project: Folder,
  kind: WalkKind,
  withFacts: boolean,
  onBarred?: (path: ProjectPath) => void,
): Promise<Walked & { facts: ManyFacts }> {
  const facts = await walkBig(project, kind, withFacts);
  const last = latest.get(kind);
  const before = last?.project === project ? last : undefined;
  const paths = before?.text === facts.paths ? before.paths : pathsOf(facts.paths);
  const walked = { project, text: facts.paths, paths, files: before?.files ?? [] };
  latest.set(kind, walked);
  tellBarred([...pathsOf(facts.closed), ...facts.barred.map((at) => paths[at]!)], onBarred);
  noteSize(project, paths);
  return { ...walked, facts };
}

function tellBarred(paths: readonly ProjectPath[], onBarred?: (path: ProjectPath) => void): void {
  for (const path of paths) {
    if (!onBarred) throw Object.assign(new Error(`EACCES: ${path}`), { code: 'EACCES' });
    onBarred(path);
  }
}

/** The same with what tells whether a file has changed. */
export async function listFiles(
  project: Folder,
  takes: (path: ProjectPath) => boolean = isListed,
  onBarred?: (path: ProjectPath) => void,
): Promise<FileFacts[]> {
  const kind = kindOf(takes);
  if (kind && isBig(project)) {
    const { facts, ...walked } = await walkAtOnce(project, kind, true, onBarred);
    const files = factsFrom(walked.paths, facts, walked.files);
    latest.set(kind, { ...walked, files });
    return [...files];
  }
  return readFactsOf(project, await listPaths(project, takes, onBarred), onBarred);
}

export const readFactsOf = (project: Folder, paths: ProjectPath[], onBarred?: (path: ProjectPath) => void) =>
  (areMany(paths) ? readAtOnce : readEach)(project, paths, onBarred);

async function readAtOnce(project: Folder, paths: ProjectPath[], onBarred?: (path: ProjectPath) => void) {
  const many = await readManyFacts(project, paths);
  tellBarred(
    many.barred.map((at) => paths[at]!),
    onBarred,
  );
  return factsFrom(paths, many);
}

async function readEach(project: Folder, paths: ProjectPath[], onBarred?: (path: ProjectPath) => void) {
  const reading = paths.map((path) =>
    readFacts(project, path).catch((failure: unknown) => {
      if (!onBarred || !heldByAnotherProgram(failure)) throw failure;
      onBarred(path);
      return undefined;
    }),
  );
  return (await Promise.all(reading)).filter((facts) => facts !== undefined);
}

const leftoverMs = 60_000;

/** Removes what a process that was ended in the middle of a write has left. */
export async function removeLeftovers(project: Folder): Promise<void> {
  const paths = await listReadablePaths(project, (file) => !isProtected(file));
  for (const path of paths.filter((one) => isTemporaryName(one.slice(one.lastIndexOf('/') + 1)))) {
    const facts = await readFacts(project, path);
    if (facts && Date.now() - facts.modifiedAtMs > leftoverMs) await rm(join(project, path), { force: true });
  }
}
