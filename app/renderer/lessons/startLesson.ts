import { draftOf } from '../composer/draft/draftStore.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { setProject } from '../frame/project/projectSession.ts';
import { refreshProjects } from '../frame/project/recentProjects.ts';
import { noteError } from '../frame/reports.ts';
import { askLesson } from './lessonState.ts';
import { tellLesson } from './tellLesson.ts';

const starting = new Map<string, Promise<void>>();

/**
 * Opens the project of a lesson, as the person has left it. A second press while it starts is the same start. `fresh`: in
 * a new project, from the beginning.
 */
export function startLesson(id: string, { fresh = false } = {}): Promise<void> {
  const key = fresh ? `${id}:fresh` : id;
  const start = starting.get(key) ?? begin(id, fresh).finally(() => starting.delete(key));
  starting.set(key, start);
  return start;
}

async function begin(id: string, fresh: boolean): Promise<void> {
  if (fresh) tellLesson('start_over', { lesson: id });
  const { missing = [], project, prompt } = await desktop.lessons.start(id, { fresh });
  const draft = draftOf(project.path);
  if (prompt && !draft.getState().words) draft.setState({ words: prompt, asked: {} });
  // It stands there with the film, instead of taking the chat's place later on.
  const strip = Promise.all([askLesson(project.path), import('./strip/LessonStrip.tsx')]);
  await strip.catch((failure: unknown) => noteError(failure, 'lessons'));
  setProject(project);
  void refreshProjects();
  if (missing.length > 0) tellMissing(id, missing.length);
}

function tellMissing(id: string, count: number) {
  const { showNotice } = noticeChannel('chat');
  showNotice(
    count === 1 ? 'A clip of this lesson did not arrive.' : `${count} clips of this lesson did not arrive.`,
    'error',
    {
      label: 'Try again',
      run(dismiss) {
        dismiss();
        startLesson(id).catch(() => tellMissing(id, count));
      },
    },
    { untilDismissed: true },
  );
}
