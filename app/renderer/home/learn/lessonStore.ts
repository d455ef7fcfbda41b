import type { LessonList } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import { create } from 'zustand';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { noteError } from '../../frame/reports.ts';

/** Nothing until the lessons are read. */
export const useLessons = create<{ list: LessonList | undefined }>(() => ({ list: undefined }));

export function readLessons(): void {
  desktop.lessons.list().then(
    (list) => useLessons.setState({ list }),
    (failure: unknown) => noteError(failure, 'lessons'),
  );
}

const starting = new Map<string, Promise<void>>();

/** Opens the project of a lesson with its first request written. A second press while it starts is the same start. */
export function startLesson(id: string): Promise<void> {
  const start = starting.get(id) ?? begin(id).finally(() => starting.delete(id));
  starting.set(id, start);
  return start;
}

async function begin(id: string): Promise<void> {
  const { project, prompt } = await desktop.lessons.start(id);
  const draft = draftOf(project.path);
  if (prompt && !draft.getState().words) draft.setState({ words: prompt });
  setProject(project);
  void refreshProjects();
}
