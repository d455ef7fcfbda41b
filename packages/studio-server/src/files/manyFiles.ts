import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import { stat } from 'node:fs/promises';
import type { FileFacts } from './fileFacts.ts';

/**
 * What is asked of very many files at once. File by file in the background, each takes fifty times as long as the system
 * itself needs, and leaves as much behind for the memory to clean up; so a thread asks for all of them in one go.
 */
export type ManyFiles =
  | { walk: WalkKind; project: Folder; withFacts: boolean }
  | { facts: Joined; project: Folder }
  | { keep: Joined; project: Folder; blobs: Folder; incoming: Folder }
  | { sign: Joined; project: Folder }
  | { sizes: Joined }
  | { newest: Folder };

/** Every file that the app shows, or those that the history keeps. */
export type WalkKind = 'listed' | 'recorded';

/** Paths between zeros, which none of them holds: one text passes between threads a hundred times as fast as many. */
export type Joined = string;
export const joined = (paths: Iterable<string>): Joined => [...paths].join('\0');
export const pathsOf = (text: Joined): string[] => (text ? text.split('\0') : []);

/** For each file in order; a gap where there is none, or where it is no plain file. */
export interface ManyFacts {
  /** Size, time, key. */
  numbers: Float64Array;
  /** Places of those that may not be looked at. */
  barred: number[];
}

export interface ManyWalked extends ManyFacts {
  paths: Joined;
  /** Folders that may not be looked into. */
  closed: Joined;
}

/** Contents that are kept now, each with its file's facts as they were before and after. */
export interface ManyKept extends ManyFacts {
  hashes: (string | null)[];
}

export const numbersPerFile = 3;

/** Fewer are asked for where they are needed: a thread takes a while to start. */
const worthAThread = 1000;

/** One for each drive, by its number: a thread that asks a dead one waits for it. */
const threads = new Map<number, ReturnType<typeof openThread>>();
const openThread = () =>
  createWorkerThread<ManyFiles, unknown>(() => openWorker(import.meta.url, 'manyFiles'), { idleMs: 5000 });

async function ask<Result>(place: Folder, request: ManyFiles): Promise<Result> {
  const { dev } = await stat(place);
  const thread = threads.get(dev) ?? openThread();
  threads.set(dev, thread);
  return thread.ask(request) as Promise<Result>;
}

export const areMany = (files: { length: number }): boolean => files.length >= worthAThread;

/** Projects that turned out to have very many files: from then on the thread walks through them as well. */
const big = new Set<Folder>();
export const isBig = (project: Folder): boolean => big.has(project);
export function noteSize(project: Folder, files: { length: number }): void {
  if (areMany(files)) big.add(project);
  else big.delete(project);
}

export const walkBig = (project: Folder, walk: WalkKind, withFacts: boolean) =>
  ask<ManyWalked>(project, { walk, project, withFacts });

/** `before`: what an earlier look has found. Where nothing is new, its records stand for the same files again. */
export function factsFrom(
  paths: readonly ProjectPath[],
  { numbers }: ManyFacts,
  before: readonly FileFacts[] = [],
): FileFacts[] {
  const found: FileFacts[] = [];
  for (let at = 0, from = 0; at < paths.length; at++, from += numbersPerFile) {
    const path = paths[at]!;
    const size = numbers[from]!;
    if (Number.isNaN(size)) continue;
    const modifiedAtMs = numbers[from + 1]!;
    const key = numbers[from + 2]!;
    const was = before[found.length];
    const isSame = was?.path === path && was.size === size && was.modifiedAtMs === modifiedAtMs && was.key === key;
    found.push(isSame ? was : { path, size, modifiedAtMs, key });
  }
  return found;
}

export const readManyFacts = (project: Folder, paths: ProjectPath[]) =>
  ask<ManyFacts>(project, { facts: joined(paths), project });

/** Puts the contents of small files into a history's store. Answers their hashes; null for what changed meanwhile. */
export const keepMany = (project: Folder, paths: ProjectPath[], store: { blobs: Folder; incoming: Folder }) =>
  ask<ManyKept>(project, { keep: joined(paths), project, ...store });

/** The project's signature: it changes with its texts' contents, and with the facts of all other files. */
export const signBig = (project: Folder, leftOut: Iterable<ProjectPath>) =>
  ask<string>(project, { sign: joined(leftOut), project });

/** Size and number of names of each file; -1 for what is gone. */
export const readManySizes = (folder: Folder, files: string[]) => ask<Float64Array>(folder, { sizes: joined(files) });

/** When anything of a project's folder was last changed, whatever it is; 0 for an empty one. */
export const newestChangeIn = (folder: Folder) => ask<number>(folder, { newest: folder });
