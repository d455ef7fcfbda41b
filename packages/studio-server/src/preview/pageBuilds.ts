import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createWorkerThread, openWorker, WorkerGaveUp } from '@vantora/system/process/workerThread.ts';
import { addMedia, type BuiltPreview, type PreviewMediaParts, type PreviewRequest } from './buildPreview.ts';

export type PageBuildRequest =
  | { project: Folder; page: PreviewRequest; libraryBase: string }
  | { html: string; cacheFolder: string }
  | { alone: Folder; cacheFolder: string; libraryFolder: string };
export type PageBuildNote = 'slow' | { warn: string } | { activeMs: number };

/** A film may come from anybody. A large one is built in a second or two, on a busy computer in ten. */
const limits = { longestBusyMs: 60_000, heapMb: 2048 };

export interface PageBuildParts extends PreviewMediaParts {
  libraryBase: string;
  /** Keeps font files between launches. */
  cacheFolder: string;
  warn: (message: string) => void;
}

/** Builds pages on a thread of their own: however large or hostile a film is, the app goes on. */
export function createPageBuilds(parts: PageBuildParts, { longestBusyMs, heapMb } = limits) {
  const { cacheFolder, libraryBase, warn } = parts;
  const thread = createWorkerThread<PageBuildRequest, BuiltPreview | string | null, PageBuildNote>(
    () => openWorker(import.meta.url, 'pageBuild', { heapMb }),
    { longestBusyMs },
  );
  /** Of the launch's first build, which is the slow one. */
  let firstTimes: Record<string, number> | undefined;

  async function ask<Result>(request: PageBuildRequest, onNote: (note: PageBuildNote) => void): Promise<Result> {
    try {
      return (await thread.ask(request, { onNote })) as Result;
    } catch (cause) {
      if (!(cause instanceof WorkerGaveUp)) throw cause;
      const advice = 'Ask the agent to make its pages smaller, or undo the last change.';
      throw new Refusal(`This film is too large or too tangled to be shown. ${advice}`, { cause });
    }
  }
  const onWarning = (note: PageBuildNote) => {
    if (typeof note === 'object' && 'warn' in note) warn(note.warn);
  };

  return {
    /** Has the thread ready for a film that is about to open. */
    warm: thread.warm,
    async build(project: Folder, page: PreviewRequest): Promise<string | null> {
      const times: Record<string, number> | undefined = firstTimes ? undefined : (firstTimes = {});
      const [began, cpu] = [performance.now(), process.cpuUsage()];
      const built = await ask<BuiltPreview | null>({ project, page, libraryBase }, (note) => {
        if (times && typeof note === 'object' && 'activeMs' in note) times.first_build_thread_ms = note.activeMs;
      });
      const html = built && (await addMedia(parts, project, built));
      if (times) {
        const { user, system } = process.cpuUsage(cpu);
        times.first_build_ms = Math.round(performance.now() - began);
        times.first_build_cpu_ms = Math.round((user + system) / 1000);
        times.first_page_kb = Math.round((html?.length ?? 0) / 1024);
      }
      return html;
    },
    /** For the report on the launch; empty from then on. */
    takeBuildTimes(): Record<string, number> {
      const times = { ...firstTimes };
      if (Object.keys(times).length) firstTimes = {};
      return times;
    },

    addFonts: (html: string, onSlow?: () => void): Promise<string> =>
      ask({ html, cacheFolder }, (note) => (note === 'slow' ? onSlow?.() : onWarning(note))),
    /** The film as one file that needs nothing beside it. */
    alone: (project: Folder, libraryFolder: string): Promise<string | null> =>
      ask({ alone: project, cacheFolder, libraryFolder }, onWarning),
    end: thread.end,
  };
}
