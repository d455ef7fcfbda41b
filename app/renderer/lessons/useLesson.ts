import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createContext, useContext, useMemo } from 'react';
import { useLessonStates, type LessonState } from './lessonState.ts';
import { lessonSteps, type LessonStep } from './lessonSteps.ts';

/** The lesson of a project and where the person stands in it. */
export interface LessonHere extends LessonState {
  project: Folder;
  steps: readonly LessonStep[];
  /** The place of `step` among them. */
  at: number;
  step: LessonStep;
  layer: number;
}

export function lessonHere(project: Folder, state: LessonState): LessonHere {
  const { built, lesson, session } = state;
  const steps = lessonSteps(lesson);
  const at = Math.min(session.step, steps.length - 1);
  const layer = Math.min(session.layer, Math.max(0, (lesson.makeIt.layers?.length ?? 0) - 1));
  return { ...state, project, steps, at, step: steps[at]!, layer, built: built || session.built };
}

export function useLesson(project: Folder): LessonHere | undefined {
  const state = useLessonStates((all) => all[project]);
  return useMemo(() => state && lessonHere(project, state), [project, state]);
}

export const LessonContext = createContext<LessonHere | null>(null);

/** For what stands inside the strip of a lesson. */
export const useHere = (): LessonHere => useContext(LessonContext)!;
