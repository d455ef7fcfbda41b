import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { noteError } from '../frame/reports.ts';
import { later } from '../frame/screens/later.tsx';
import { askLesson, useLessonStates } from './lessonState.ts';

const LessonStrip = later(async () => (await import('./strip/LessonStrip.tsx')).LessonStrip);

/** At the top of the chat. Other projects than a lesson's have nothing there, and load nothing for it. */
export function LessonPlace({ project }: { project: Folder }) {
  const isLesson = useLessonStates((all) => all[project] !== undefined);
  useEffect(() => void askLesson(project).catch((failure: unknown) => noteError(failure, 'lessons')), [project]);
  return isLesson && <LessonStrip project={project} />;
}
