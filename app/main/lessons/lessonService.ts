import { filmProject } from '@vantora/exports/filmProject.ts';
import { watchVideo } from '@vantora/lessons/checks/watchVideo.ts';
import { createCheckVideos } from '@vantora/lessons/checkVideos.ts';
import { createLessonDownloads } from '@vantora/lessons/lessonDownloads.ts';
import { createLessonLibrary } from '@vantora/lessons/lessonLibrary.ts';
import { createLessonProgress } from '@vantora/lessons/lessonProgress.ts';
import { readNote } from '@vantora/lessons/lessonNote.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { join } from 'node:path';
import { rendersOf } from '../exports/renderService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';

/** The lessons that ship, and how far the person is with them. */
export const lessonsOf = oncePerApp((host: Host) => {
  const { log, paths } = host;
  const { settling, signatureOf } = studioOf(host);
  const stop = new AbortController();
  const { signal } = stop;
  const library = createLessonLibrary(join(paths.resources, 'lessons'), log);
  const videoOf = createCheckVideos({
    folder: join(paths.data, 'lesson-drafts'),
    signatureOf,
    film: (project, file, ends) =>
      filmProject(project, file, { ...rendersOf(host).filming, isDraft: true, signal: ends, onProgress: () => {} }),
    signal,
  });
  const lessonOf = new Map<string, string>();
  return {
    /** The lesson of a project that was asked about already. */
    lessonOf: (project: Folder) => lessonOf.get(pathKey(project)),
    async read(project: Folder) {
      const note = await readNote(project);
      const lesson = note && (await library.byId(note.lessonId));
      if (!lesson) return undefined;
      lessonOf.set(pathKey(project), lesson.id);
      return { lesson, note };
    },
    content: join(paths.resources, 'lessons'),
    library,
    progress: createLessonProgress(join(paths.data, 'lessons.json')),
    downloads: createLessonDownloads(join(paths.data, 'lesson-downloads'), signal),
    /** What is to be seen in a film as it is now; nothing where no video of it can be made. */
    async watch(project: Folder) {
      // Who shows the film next would do it, and make it another one than was rendered.
      await settling.stamp(project);
      const video = await videoOf(project);
      return video === undefined ? undefined : watchVideo(video, signal);
    },
    end: () => stop.abort(),
  };
});

export type LessonService = ReturnType<typeof lessonsOf>;
