import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';

import type { FolderReads } from './folderReads.ts';

/** A project with this file is a lesson's. */
export const lessonNote = '.vantora/lesson.json';

const patienceMs = 3000;
const isLesson = (project: Folder) => unlessMissing(stat(join(project, lessonNote)).then(Boolean), false);

/**
 * A lesson's project is opened from its lesson, not from the list. What does not say so in time stays listed, and so does
 * what lies outside `folder`, where new projects go.
 */
export async function withoutLessonProjects(
  list: RecentProject[],
  folder: Folder,
  reads: Pick<FolderReads, 'read'>,
): Promise<RecentProject[]> {
  const inTime = <Result>(read: () => Promise<Result>) => answerFrom('folder', read, patienceMs).catch(() => undefined);
  const places = [folder, (await inTime(() => realpath(folder))) ?? folder];
  const lessons = list.map(
    async ({ path, folderSilent }) =>
      !folderSilent &&
      places.some((place) => isWithin(place, path)) &&
      inTime(() => reads.read(path, 'lesson', () => isLesson(path))),
  );
  const answers = await Promise.all(lessons);
  return list.filter((_project, at) => answers[at] !== true);
}
