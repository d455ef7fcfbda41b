import type { Lesson, LabelledVisual } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LessonCheckResult, LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { PathKeyed } from '../frame/project/renames.ts';

export type SheetKind = 'brief' | 'fill' | 'check' | 'use' | 'hint';

/** What the page knows of the lesson that a project is. */
export interface LessonState {
  lesson: Lesson;
  session: LessonSession;
  /** Of the last checks that came to an end. */
  results: readonly LessonCheckResult[] | null;
  checking: boolean;
  /** Why the last checks did not. */
  problem: string | null;
  /** The last results were what the lesson waited for. */
  hasJustPassed: boolean;
  /** The present layer is built. The page may know it before it is saved. */
  built: boolean;
  /** An agent is, or what has come of it is still being noted. */
  atWork: boolean;
  /** By step and layer: the sheet that the person has opened there; null: they have closed it. */
  sheets: Readonly<Record<string, SheetKind | null>>;
  hintsShown: number;
  /** Of the clips to practise on, the one that the person is at. */
  clipAt: number;
  /** Steps and layers whose request was put into the message box. */
  placed: readonly string[];
  /** The person has closed the lesson's strip. */
  closed: boolean;
}

/** By the project's folder; nothing for one that is no lesson's, or was not asked about yet. */
export const useLessonStates = create<Readonly<Record<Folder, LessonState | undefined>>>(() => ({}));

/** What the present step shows large in the film's place. */
export const useStageVisuals = create<{ visuals: readonly LabelledVisual[] }>(() => ({ visuals: [] }));

export const lessonStateOf = (project: Folder): LessonState | undefined => useLessonStates.getState()[project];

export function changeLesson(project: Folder, change: Partial<LessonState>): void {
  const state = lessonStateOf(project);
  if (state) useLessonStates.setState({ [project]: { ...state, ...change } });
}

export function keepLesson(project: Folder, lesson: Lesson, session: LessonSession): void {
  const known = lessonStateOf(project);
  // Another project may have come to that place.
  const before = known?.lesson.id === lesson.id ? known : begun;
  useLessonStates.setState({ [project]: { ...before, lesson, session } });
}

const begun = {
  results: null,
  checking: false,
  problem: null,
  hasJustPassed: false,
  built: false,
  atWork: false,
  sheets: {},
  hintsShown: 0,
  clipAt: 0,
  placed: [],
  closed: false,
};

/** Asks what lesson a project is, and where the person stands in it. */
export async function askLesson(project: Folder): Promise<void> {
  const lesson = await desktop.lessons.current(project);
  if (lesson) keepLesson(project, lesson, await desktop.lessons.session(project));
  else if (lessonStateOf(project)) useLessonStates.setState({ [project]: undefined });
}

export const lessonsByPath: PathKeyed = {
  move: (from, { path }) => useLessonStates.setState({ [from]: undefined, [path]: lessonStateOf(from) }),
  free: (path) => useLessonStates.setState({ [path]: undefined }),
};
