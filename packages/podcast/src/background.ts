import type { PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';

interface Work<Result> {
  /** The step of the history that it belongs to. */
  entryId: string | null;
  run: (how: { signal: AbortSignal; report: (progress: PodcastProgress) => void }) => Promise<Result>;
  /** What is told when it is stopped, or fails. */
  stopped: () => Result;
  failed: (failure: unknown) => Result;
}

interface Running<Result> {
  entryId: string | null;
  progress: PodcastProgress | null;
  /** Nothing while it goes on. */
  result?: Result;
  stop: AbortController;
  done: Promise<void>;
}

/**
 * Work on an episode that the person does not wait for: one at a time in a project, and the newest is the one that counts.
 * `tell`: how it stands has changed.
 */
export function createBackground<Result>(tell: (project: Folder) => void) {
  const works = new Map<string, Running<Result>>();

  async function stop(project: Folder): Promise<void> {
    const work = works.get(pathKey(project));
    work?.stop.abort();
    await work?.done;
  }

  return {
    stop,
    of: (project: Folder): Readonly<Omit<Running<Result>, 'stop'>> | undefined => works.get(pathKey(project)),
    isRunning(project: Folder): boolean {
      const work = works.get(pathKey(project));
      return work !== undefined && work.result === undefined;
    },
    /** Nothing of it is told any more. */
    async forget(project: Folder): Promise<void> {
      const work = works.get(pathKey(project));
      works.delete(pathKey(project));
      work?.stop.abort();
      await work?.done;
    },
    stopAll: () => Promise.all([...works.values()].map(({ done, stop: end }) => (end.abort(), done))),

    start(project: Folder, { entryId, failed, run, stopped }: Work<Result>): void {
      const key = pathKey(project);
      const before = works.get(key);
      before?.stop.abort();
      const ending = new AbortController();
      const work: Running<Result> = { entryId, progress: null, stop: ending, done: Promise.resolve() };
      const isCurrent = () => works.get(key) === work;
      const report = (progress: PodcastProgress) => {
        const isNews = progress.step !== work.progress?.step || percentOf(progress) > percentOf(work.progress);
        work.progress = progress;
        if (isNews && isCurrent()) tell(project);
      };
      const go = async () => {
        await before?.done;
        try {
          ending.signal.throwIfAborted();
          work.result = await run({ signal: ending.signal, report });
        } catch (failure) {
          work.result = ending.signal.aborted ? stopped() : failed(failure);
        }
        if (isCurrent()) tell(project);
      };
      works.set(key, work);
      work.done = go();
      tell(project);
    },
  };
}

const percentOf = (progress: PodcastProgress | null): number =>
  progress?.total ? Math.floor((progress.done / progress.total) * 100) : -1;
