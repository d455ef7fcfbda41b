/*
 * Moves a lesson to another step or layer and puts the keyboard where the work goes on. Both moves
 * save the session first and stop with a notice if that gives nothing back.
 */
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { offerHere, requestOf } from '../lessonPrompts.ts';
import { saveLessonSession } from '../lessonSession.ts';
import { changeLesson, lessonStateOf } from '../lessonState.ts';
import { tellLesson } from '../tellLesson.ts';
import { lessonHere, type LessonHere } from '../useLesson.ts';

export async function goToStep({ project, steps }: LessonHere, at: number): Promise<void> {
  const session = await saveLessonSession(project, { step: at });
  const state = lessonStateOf(project);
  if (!session || !state) return tellUnsaved();
  // Worked out anew after the save, because the LessonHere passed in describes the step being
  // left.
  const here = lessonHere(project, state);
  // A step that is already built gets no request offered again.
  if (steps[at]?.id === 'make' && !here.built) {
    const request = requestOf(state.lesson, session);
    if (request !== undefined) offerHere(here, request);
  }
  if (here.step.phase === 'do') turnToMove();
}

/** The next layer is built upon the present one. */
export async function goToNextLayer({ layer, lesson, project }: LessonHere): Promise<void> {
  tellLesson('layer', { lesson: lesson.id, layer, action: 'next' });
  if (!(await saveLessonSession(project, { layer: layer + 1, built: false }))) return tellUnsaved();
  // lessonHere counts a layer as built if either the state or the session says so, so both have to
  // be cleared.
  changeLesson(project, { built: false });
  turnToMove();
}

/** What was pressed is gone: the keyboard goes on where the person has to do something, in a sheet or in the words. */
function turnToMove() {
  // Waits a frame, so that the new step can be drawn before its field is looked for.
  requestAnimationFrame(() => {
    const first = document.querySelector<HTMLElement>('[data-try-it], [data-lesson-sheet=fill] [role=combobox]');
    if (first) first.focus();
    else focusComposer();
  });
}

function tellUnsaved() {
  noticeChannel('chat').showNotice("Couldn't save how far you are in the lesson. Try again.", 'error');
}
