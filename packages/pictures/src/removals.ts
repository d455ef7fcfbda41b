import type { PlayedSpan } from '@vantora/studio-contracts/bridge/areas/video.ts';
import type { Folder, ProjectPath, Span } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { insideProject, mkdirInside } from '@vantora/system/files/insideProject.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';

/** On this computer, or by a service that is paid. */
type Way = 'here' | 'service';

export interface RemovalWork {
  project: Folder;
  file: string;
  /** As the person knows it. */
  name: string;
  span: PlayedSpan;
  /** An empty one on the project's disk. */
  folder: string;
  signal: AbortSignal;
  /** Of the work. */
  onProgress: (share: number) => void;
}

interface Wish {
  project: Folder;
  asset: ProjectPath;
  /** What a clip plays of it; null: all. */
  span: PlayedSpan;
  way: Way;
  signal: AbortSignal;
  onProgress: (share: number) => void;
}

export interface Removed {
  file: string;
  covers: Span;
  /** The file goes when everybody who has it has let go of it. */
  release: () => void;
}

interface Job {
  key: string;
  stop: AbortController;
  folder: string;
  heard: number;
  listeners: Set<(share: number) => void>;
  /** Who waits for it or holds its file, and how many there ever were. */
  holds: number;
  taken: number;
  made: Promise<{ file: string; covers: Span }>;
}

/**
 * Removing a background takes minutes, and a person and an agent may want the same one: they share the work, which ends when
 * the last of them has left.
 */
export function createRemovals(
  ways: Record<Way, (work: RemovalWork) => Promise<{ file: string; covers: Span }>>,
  noteFailure: (failure: unknown) => void,
) {
  const running = new Set<Job>();

  function begin({ asset, project, span, way }: Wish, key: string, file: string): Job {
    const stop = new AbortController();
    const folder = join(project, sideFolder, 'incoming', randomUUID());
    const work = async () => {
      await mkdirInside(project, `${sideFolder}/incoming`);
      await mkdir(folder);
      return ways[way]({
        ...{ project, file, span, folder, name: basename(asset), signal: stop.signal },
        onProgress(share) {
          if (share <= job.heard) return;
          job.heard = share;
          for (const listener of job.listeners) listener(share);
        },
      });
    };
    const job: Job = {
      ...{ key, stop, folder, heard: 0, listeners: new Set(), holds: 0, taken: 0 },
      made: work().finally(() => running.delete(job)),
    };
    running.add(job);
    job.made.catch(() => undefined); // told to whoever waits
    return job;
  }

  function letGo(job: Job): void {
    if (--job.holds > 0) return;
    job.stop.abort();
    running.delete(job);
    // It writes there until it has heard of the end.
    const clear = async () => rm(job.folder, { recursive: true, force: true });
    job.made.then(clear, clear).catch(noteFailure);
  }

  return {
    isBusy: () => running.size > 0,

    async remove(wish: Wish): Promise<Removed> {
      const { asset, onProgress, project, signal, span, way } = wish;
      const file = await insideProject(project, asset);
      const { mtimeMs, size } = await stat(file);
      const whole = JSON.stringify([file, size, mtimeMs, way]);
      const key = span === null ? whole : `${whole} ${span.start.toFixed(3)} ${span.end?.toFixed(3)}`;
      signal.throwIfAborted();
      const jobs = [...running];
      const mine =
        jobs.find((one) => one.key === key) ?? jobs.find((one) => one.key === whole) ?? begin(wish, key, file);
      mine.holds++;
      mine.listeners.add(onProgress);
      if (mine.heard > 0) onProgress(mine.heard);
      let isHeld = true;
      const release = () => {
        if (!isHeld) return;
        isHeld = false;
        letGo(mine);
      };
      try {
        const left = new Promise<never>((_, leave) =>
          signal.addEventListener('abort', () => leave(signal.reason as Error), { once: true }),
        );
        const { covers, file: made } = await Promise.race([mine.made, left]);
        // A file that is put into the project may be moved there: each gets one of its own.
        const isShared = mine.taken++ > 0 || mine.holds > 1;
        const own = isShared ? join(mine.folder, `${mine.taken}-${basename(made)}`) : made;
        if (isShared) await cloneFile(made, own);
        return { file: own, covers, release };
      } catch (failure) {
        release();
        throw failure;
      } finally {
        mine.listeners.delete(onProgress);
      }
    },
  };
}

export type Removals = ReturnType<typeof createRemovals>;
