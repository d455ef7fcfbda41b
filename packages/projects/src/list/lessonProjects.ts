import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { realpath } from 'node:fs/promises';

import type { FolderReads } from './folderReads.ts';

export interface Lessons {
  /** Where the projects of lessons lie. */
  folder: string;
  isLesson: (project: string) => Promise<boolean>;
}

const patienceMs = 150;

/** A lesson's project is opened from its lesson, not from the list. What does not say so in time stays listed. */
export async function withoutLessonProjects(
  list: RecentProject[],
  { folder, isLesson }: Lessons,
  reads: Pick<FolderReads, 'read'>,
  limitMs = patienceMs,
): Promise<RecentProject[]> {
  const inTime = <Result>(read: () => Promise<Result>) => answerFrom('folder', read, limitMs).catch(() => undefined);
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
