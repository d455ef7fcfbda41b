import type { CodecMapEntry } from '@vantora/core/marks.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';
import { performance } from 'node:perf_hooks';
import { readFacts } from '../files/projectFiles.ts';
import { buildPreview, type PreviewBuildParts, type PreviewRequest } from './buildPreview.ts';
import { createFontStep, type FontStepParts } from './previewFonts.ts';

export type PageBuildRequest =
  | { project: Folder; page: PreviewRequest; libraryBase: string }
  | { html: string; cacheFolder: string }
  | { alone: Folder; cacheFolder: string; libraryFolder: string };
export type PageBuildNote = 'slow' | { warn: string } | { copy: ProjectPath; variant: CodecMapEntry['variant'] };

/** Milliseconds of work after which the process has been noticeably away, twice in a row: the first build of all is slow. */
const heavyMs = 80;
/** How large a page's own text is, and a built page: above them the work takes about as long. */
const heavyFilmBytes = 150_000;
const heavyPageLength = 300_000;

export interface PageBuildParts extends PreviewBuildParts, FontStepParts {}

/** Builds pages: most take a few milliseconds and are built at once, large ones on a thread of their own. */
export function createPageBuilds(parts: PageBuildParts) {
  const thread = createWorkerThread<PageBuildRequest, string | null, PageBuildNote>(() =>
    openWorker(import.meta.url, 'pageBuild'),
  );
  const slowBuilds = new Map<Folder, number>();
  const addHere = createFontStep(parts);

  async function build(project: Folder, page: PreviewRequest): Promise<string | null> {
    const film = await readFacts(project, page.path).catch(() => undefined);
    if ((slowBuilds.get(project) ?? 0) > 1 || (film && film.size > heavyFilmBytes)) {
      const onNote = (note: PageBuildNote) => {
        if (typeof note === 'object' && 'copy' in note) parts.prepareCopy(project, note.copy, note.variant);
      };
      return thread.ask({ project, page, libraryBase: parts.libraryBase }, { onNote });
    }
    const before = performance.eventLoopUtilization();
    const html = await buildPreview(parts, project, page);
    const isSlow = performance.eventLoopUtilization(before).active > heavyMs;
    slowBuilds.set(project, isSlow ? (slowBuilds.get(project) ?? 0) + 1 : 0);
    return html;
  }

  /** The first build of a launch is the slow one. */
  let firstTimes: Record<string, number> | undefined;

  return {
    async build(project: Folder, page: PreviewRequest): Promise<string | null> {
      if (firstTimes) return build(project, page);
      const times = (firstTimes = {});
      const [began, work, cpu] = [performance.now(), performance.eventLoopUtilization(), process.cpuUsage()];
      const html = await build(project, page);
      const { user, system } = process.cpuUsage(cpu);
      Object.assign(times, {
        first_build_ms: Math.round(performance.now() - began),
        first_build_thread_ms: Math.round(performance.eventLoopUtilization(work).active),
        first_build_cpu_ms: Math.round((user + system) / 1000),
        first_page_kb: Math.round((html?.length ?? 0) / 1024),
      });
      return html;
    },
    /** For the report on the launch; empty from then on. */
    takeBuildTimes(): Record<string, number> {
      const times = { ...firstTimes };
      if (Object.keys(times).length) firstTimes = {};
      return times;
    },

    async addFonts(html: string, onSlow?: () => void): Promise<string> {
      if (html.length < heavyPageLength) return addHere(html, onSlow);
      const onNote = (note: PageBuildNote) => {
        if (note === 'slow') onSlow?.();
        else if ('warn' in note) parts.warn(note.warn);
      };
      return (await thread.ask({ html, cacheFolder: parts.cacheFolder }, { onNote }))!;
    },
    /** The film as one file that needs nothing beside it. */
    alone(project: Folder, libraryFolder: string): Promise<string | null> {
      const onNote = (note: PageBuildNote) => {
        if (typeof note === 'object' && 'warn' in note) parts.warn(note.warn);
      };
      return thread.ask({ alone: project, cacheFolder: parts.cacheFolder, libraryFolder }, { onNote });
    },
    end: thread.end,
  };
}
