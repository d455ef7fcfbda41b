/*
 * Grades a project's picture, with or without a named look, and previews a look before and after.
 * Both grading calls may answer `{ stopped: true }` in place of a `PodcastAnswer`, so callers have
 * to tell that case apart first.
 */
import type { Graded, GradeProgress } from '../../../podcast/grade.ts';
import type { PodcastAnswer } from '../../../podcast/podcastStatus.ts';
import type { Folder, Point } from '../../../units.ts';
import { call, event } from '../../entry.ts';

/**
 * `progress` can be null, and `projectPath` says whose grading an event belongs to.
 */
export const podcastColourBridge = {
  'podcast:grade': call<(project: Folder) => PodcastAnswer<Graded> | { stopped: true }>({ tab: true }),
  'podcast:gradeProgress': event<{ projectPath: Folder; progress: GradeProgress | null }>({ tab: true }),
  'podcast:gradeLook': call<(project: Folder, look: string) => PodcastAnswer<Graded> | { stopped: true }>({
    tab: true,
  }),
  /** Pictures as `data:` addresses; `focus`: what to look at, as shares of the picture. */
  'podcast:previewLook': call<
    (project: Folder, look: string) => PodcastAnswer<{ before: string; after: string; focus: Point | null }>
  >({ tab: true }),
};
