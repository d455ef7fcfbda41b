/*
 * Hands the heavy work on pages to the page thread and finishes it here. A build goes to the
 * thread first; then `addMedia` puts in what is known of its videos and begins their copies.
 * Adding fonts and making the standalone page are each a single question to the thread. The first
 * build is timed into `firstTimes`, which is handed out once.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { addMedia, type BuiltPreview, type PreviewMediaParts, type PreviewRequest } from './buildPreview.ts';
import { noteFontLoss } from '../fonts/fontLoss.ts';
import { askPageThread, type PageNote } from './pageThread.ts';

export interface PageBuildParts extends PreviewMediaParts {
  libraryBase: string;
  /** Keeps font files between launches. */
  cacheFolder: string;
  warn: (message: string) => void;
}

/** Builds pages for previews and captures. */
export function createPageBuilds(parts: PageBuildParts) {
  const { cacheFolder, libraryBase, warn } = parts;
  /** How long the launch's first build took, which is the slow one. */
  let firstTimes: Record<string, number> | undefined;

  const onWarning = (note: PageNote) => {
    // 'slow' is a bare string, on which `in` would throw, so it is turned away first.
    if (typeof note !== 'object') return;
    if ('warn' in note) warn(note.warn);
    if ('lost' in note) noteFontLoss(note.lost);
  };

  return {
    async build(project: Folder, page: PreviewRequest): Promise<string | null> {
      // Set before the first await, so that a build which starts meanwhile finds it and is not
      // timed as well.
      const times: Record<string, number> | undefined = firstTimes ? undefined : (firstTimes = {});
      const [began, cpu] = [performance.now(), process.cpuUsage()];
      const built = await askPageThread<BuiltPreview | null>({ project, page, libraryBase }, (note) => {
        if (times && typeof note === 'object' && 'activeMs' in note) times.first_build_thread_ms = note.activeMs;
      });
      const html = built && (await addMedia(parts, project, built));
      if (times) {
        // The difference since `cpu`, for the whole process and in microseconds, hence the
        // division by 1000.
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
      // An empty object still counts as set, so no later build is timed. With nothing recorded
      // yet, it stays as it is and a later call can still get the times.
      if (Object.keys(times).length) firstTimes = {};
      return times;
    },

    addFonts: (html: string, onSlow?: () => void): Promise<string> =>
      askPageThread({ html, cacheFolder }, (note) => (note === 'slow' ? onSlow?.() : onWarning(note))),
    /** The film as one file that needs nothing beside it. */
    alone: (project: Folder, libraryFolder: string): Promise<string | null> =>
      askPageThread({ alone: project, cacheFolder, libraryFolder }, onWarning),
  };
}
