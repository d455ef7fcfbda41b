import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { noteError } from '../frame/reports.ts';
import { later } from '../frame/screens/later.tsx';
import { useRuns } from '../runs/runList.ts';
import { askLesson, useLessonStates } from './lessonState.ts';

const LessonStrip = later(async () => (await import('./strip/LessonStrip.tsx')).LessonStrip);

/** At the top of the chat. Other projects than a lesson's have nothing there, and load nothing for it. */
export function LessonPlace({ project }: { project: Folder }) {
  const isLesson = useLessonStates((all) => all[project] !== undefined);
  // One that was started from its lesson is known by now; any other film has more pressing questions first.
  const isReady = useRuns(({ load }) => load !== 'loading');
  useEffect(() => {
    if (isReady) askLesson(project).catch((failure: unknown) => noteError(failure, 'lessons'));
  }, [isReady, project]);
  return isLesson && <LessonStrip project={project} />;
}
