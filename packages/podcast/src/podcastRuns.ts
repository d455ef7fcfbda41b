import type { PodcastProgress, PodcastRunKind } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';

export interface PodcastRun {
  kind: PodcastRunKind;
  progress: PodcastProgress | null;
  /** It writes the project's files: from here on it is not stopped halfway. */
  committing: boolean;
}

interface Running extends PodcastRun {
  stop: AbortController;
}

const alreadyRunning = 'Something is running in this project. Wait for it, or stop it first.';

/** Who works on which project's recording: one run, or one hold, at a time. */
export function createPodcastRuns() {
  const running = new Map<string, Running>();
  const held = new Map<string, string>();

  /** Why nothing else may begin; nothing while the project is free. `words`: for a run, in place of the usual ones. */
  const busy = (project: Folder, words = alreadyRunning): string | undefined =>
    held.get(pathKey(project)) ?? (running.has(pathKey(project)) ? words : undefined);

  function assertIdle(project: Folder, words?: string): void {
    const why = busy(project, words);
    if (why !== undefined) throw new Refusal(why);
  }

  return {
    busy,
    assertIdle,
    of: (project: Folder): PodcastRun | undefined => running.get(pathKey(project)),

    /** `release` it whatever happens. */
    begin(project: Folder, kind: PodcastRunKind) {
      assertIdle(project);
      const run: Running = { kind, progress: null, committing: false, stop: new AbortController() };
      running.set(pathKey(project), run);
      return {
        signal: run.stop.signal,
        report(progress: PodcastProgress): void {
          run.progress = progress;
        },
        /** Right before the first file is written. */
        commit(): void {
          run.stop.signal.throwIfAborted();
          run.committing = true;
        },
        release(): void {
          if (running.get(pathKey(project)) === run) running.delete(pathKey(project));
        },
      };
    },

    /** Answers the release. `why`: the sentence that others get meanwhile. */
    hold(project: Folder, why: string): () => void {
      assertIdle(project);
      held.set(pathKey(project), why);
      return () => void held.delete(pathKey(project));
    },

    /** Answers what was stopped. */
    cancel(project: Folder): PodcastRunKind | undefined {
      const run = running.get(pathKey(project));
      run?.stop.abort();
      return run?.kind;
    },
  };
}

export type PodcastRuns = ReturnType<typeof createPodcastRuns>;
