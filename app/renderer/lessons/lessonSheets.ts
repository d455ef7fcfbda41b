import { changeLesson, lessonStateOf, type SheetKind } from './lessonState.ts';
import { placeKey } from './lessonPrompts.ts';
import { filledSlots, hasPassed } from './lessonSteps.ts';
import type { LessonHere } from './useLesson.ts';

/** The sheet that lies over the lesson: the one that the person has left open at this step and layer, else its first. */
export function openSheet(here: LessonHere): SheetKind | null {
  const chosen = here.sheets[placeKey(here)];
  return chosen === undefined ? firstSheet(here) : chosen;
}

function firstSheet({ built, lesson, results, session, step }: LessonHere): SheetKind | null {
  const { fillIt, makeIt, ownIt, unaided } = lesson;
  if (step.id === 'make') {
    if (fillIt && filledSlots(lesson, session) < fillIt.slots.length) return 'fill';
    return makeIt.layers?.length || (!built && (unaided || ownIt)) ? 'brief' : null;
  }
  if (step.id === 'check') return hasPassed(results) ? 'check' : null;
  return step.id === 'use' ? 'use' : null;
}

/** Null closes it. */
export function showSheet(here: LessonHere, kind: SheetKind | null): void {
  const sheets = lessonStateOf(here.project)?.sheets;
  changeLesson(here.project, { sheets: { ...sheets, [placeKey(here)]: kind } });
}
