import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { insideProject, mkdirInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { stemOf } from '@vantora/words/sidecar.ts';
import { realpath, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { cleanedFolder, workFolder } from '../projectPaths.ts';
import { type NoisePlan, noisePlan, padSeconds, type SoundWindow, windowSeconds } from './noisePlan.ts';
import { numbersIn, readSound, writeSound } from './soundFormat.ts';

/** Keeps the voices of a sound, and nothing else. */
export interface SoundCleaner {
  /** Another one gives other sound. */
  model: string;
  clean: (sound: Float32Array, signal: AbortSignal) => Promise<Float32Array>;
}

export interface SoundSource {
  /** As the project's pages name it. */
  path: ProjectPath;
  /** What is played of it. */
  kept: readonly Span[];
  duration: Seconds;
}

export interface CleanedSource {
  from: ProjectPath;
  /** Where it belongs in the project. */
  to: ProjectPath;
  /** Where it lies until then; nothing where the project has it already. */
  file?: string;
  windows: { total: number; cleaned: number; reused: number };
}

interface CleanParts {
  cleaner: SoundCleaner;
  hashOf: (project: Folder, path: ProjectPath) => Promise<string>;
  signal: AbortSignal;
  /** `done` and `total` in seconds of sound, `worked` in seconds of work. */
  onProgress: (progress: { done: Seconds; total: Seconds; cleaned: Seconds; worked: Seconds }) => void;
}

/** A file without its noise wherever it is played. Windows that an earlier run has finished are taken as they are. */
export async function cleanSource(project: Folder, source: SoundSource, parts: CleanParts): Promise<CleanedSource> {
  const { cleaner, hashOf, onProgress, signal } = parts;
  const plan = noisePlan(source);
  const [file, sha] = [await insideProject(project, source.path), await hashOf(project, source.path)];
  const folder = `${workFolder}/noise/${sha.slice(0, 24)}`;
  const place = await mkdirInside(project, folder);
  // Each window is written whole or not at all, and named by what it was made from: what is there is done.
  const settings = { sha, model: cleaner.model, windowSeconds, padSeconds, duration: plan.duration };
  const key = contentHash(JSON.stringify(settings)).slice(0, 12);
  const fileOf = ({ index }: SoundWindow) => join(place, `${key}-${index}.flac`);

  // Two projects may have the same file: only one of them cleans it at a time.
  return withFileLock(await realpath(file), async () => {
    const done = new Set<number>();
    for (const window of plan.windows) if (await isThere(fileOf(window))) done.add(window.index);
    const todo = plan.wanted.filter(({ index }) => !done.has(index));
    const reused = plan.wanted.length - todo.length;

    const total = lengthOf(plan.wanted);
    let [cleaned, worked] = [0, 0];
    const tell = () => onProgress({ done: total - lengthOf(todo) + cleaned, total, cleaned, worked });
    tell();
    for (const window of todo) {
      signal.throwIfAborted();
      const began = performance.now();
      await cleanWindow({ file, plan, window, target: fileOf(window) }, cleaner, signal);
      worked += (performance.now() - began) / 1000;
      cleaned += window.end - window.start;
      done.add(window.index);
      tell();
    }

    const name = contentHash(JSON.stringify([key, [...done].toSorted((a, b) => a - b)])).slice(0, 12);
    const to = `${cleanedFolder}/${stemOf(basename(source.path))}-${name}.flac`;
    const windows = { total: plan.wanted.length, cleaned: todo.length, reused };
    if (await isThere(await insideProject(project, to))) return { from: source.path, to, windows };
    const joined = join(place, `${name}.flac`);
    if (!(await isThere(joined))) await joinWindows({ file, plan, target: joined, fileOf, done }, signal);
    return { from: source.path, to, file: joined, windows };
  });
}

const lengthOf = (windows: readonly SoundWindow[]): Seconds =>
  windows.reduce((sum, { end, start }) => sum + end - start, 0);

const isThere = async (file: string): Promise<boolean> => Boolean((await unlessMissing(stat(file)))?.size);

const isLast = ({ windows }: NoisePlan, { index }: SoundWindow) => index === windows.length - 1;

async function cleanWindow(
  { file, plan, target, window }: { file: string; plan: NoisePlan; window: SoundWindow; target: string },
  { clean }: SoundCleaner,
  signal: AbortSignal,
): Promise<void> {
  const start = Math.max(0, window.start - padSeconds);
  const last = isLast(plan, window);
  const part = last ? { start } : { start, seconds: Math.min(plan.duration, window.end + padSeconds) - start };
  const sound = await clean(await readSound(file, part, signal), signal);
  const from = numbersIn(window.start - start);
  const to = last ? sound.length : from + numbersIn(window.end - window.start);
  if (to <= from || to > sound.length) throw new Error('The separator gave back less sound than it was given.');
  await writeSound(
    target,
    async function* () {
      yield sound.subarray(from, to);
    },
    signal,
  );
}

/** The whole file again: what nobody plays is as it was recorded. */
async function joinWindows(
  order: {
    file: string;
    plan: NoisePlan;
    target: string;
    fileOf: (window: SoundWindow) => string;
    done: ReadonlySet<number>;
  },
  signal: AbortSignal,
): Promise<void> {
  const { done, file, fileOf, plan, target } = order;
  await writeSound(
    target,
    async function* () {
      for (const window of plan.windows) {
        const { end, index, start } = window;
        const last = isLast(plan, window);
        const sound = done.has(index)
          ? await readSound(fileOf(window), { start: 0 }, signal)
          : await readSound(file, last ? { start } : { start, seconds: end - start }, signal);
        yield last ? sound : exactly(sound, numbersIn(end - start));
      }
    },
    signal,
  );
}

/** A number more or less in each window would be heard after an hour as an echo against the pictures. */
function exactly(sound: Float32Array, count: number): Float32Array {
  if (sound.length >= count) return sound.subarray(0, count);
  const longer = new Float32Array(count);
  longer.set(sound);
  return longer;
}
