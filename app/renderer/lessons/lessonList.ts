/*
 * Holds the lessons as last read over the desktop bridge, with the path worked out from them, in
 * one store for components and plain functions alike. A failed reading is noted here and not
 * passed on to the caller.
 */
import type { LessonList } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import { create } from 'zustand';
import { noteError } from '../frame/reports.ts';
import { lessonPath, type LessonPath } from './lessonPath.ts';

interface Lessons {
  /** Nothing until the lessons are read. */
  list: LessonList | undefined;
  path: LessonPath | undefined;
  /** The last reading has. What was known before stays. */
  hasFailed: boolean;
}

export const useLessons = create<Lessons>(() => ({ list: undefined, path: undefined, hasFailed: false }));

export async function readLessons(): Promise<void> {
  try {
    const list = await desktop.lessons.list();
    // Set in one go, so that no subscriber sees a new list with an old path.
    useLessons.setState({ list, path: lessonPath(list), hasFailed: false });
  } catch (failure) {
    useLessons.setState({ hasFailed: true });
    noteError(failure, 'lessons');
  }
}
