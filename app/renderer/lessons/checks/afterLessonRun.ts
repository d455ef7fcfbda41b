/*
 * Carries a lesson on when an agent's run ends: notes that the piece is built, tells of a new
 * layer once, moves the session to the check step and asks for the checks. The lesson is loaded
 * first, and each save is awaited before what follows from it.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { saveLessonSession } from '../lessonSession.ts';
import { askLesson, changeLesson, lessonStateOf } from '../lessonState.ts';
import { tellLesson } from '../tellLesson.ts';
import { lessonHere } from '../useLesson.ts';
import { requestLessonChecks } from './lessonChecks.ts';

/** Project, lesson and layer of what was built since the page began. */
const told = new Set<string>();

/** An agent has ended its work in a lesson's project. `changed`: it has changed files. */
export async function afterLessonRun(project: Folder, changed: boolean): Promise<void> {
  await askLesson(project);
  const state = lessonStateOf(project);
  if (!state) return;
  if (changed) await saveLessonSession(project, { built: true });
  if (changed || state.session.built) changeLesson(project, { built: true });

  // Read afresh, as the saves and changes above have replaced the state taken before them.
  const { at, layer, lesson, session, step, steps } = lessonHere(project, lessonStateOf(project)!);
  const check = steps.findIndex(({ id }) => id === 'check');
  const key = [project, lesson.id, layer].join('\n');
  if (changed && lesson.makeIt.layers?.length && at < check && !told.has(key)) {
    told.add(key);
    tellLesson('layer', { lesson: lesson.id, layer, action: 'built' });
  }
  // Without layers this is 1 - 1 = 0, so layer 0 is the last.
  const isLast = layer >= (lesson.makeIt.layers?.length ?? 1) - 1;
  const hasAdvanced =
    changed &&
    step.id === 'make' &&
    isLast &&
    check >= 0 &&
    (await saveLessonSession(project, { step: check })) !== null;
  // `session` was taken before the step was saved and still holds the old one, hence
  // `hasAdvanced`. Not counted: the person did not ask.
  if (hasAdvanced || session.step >= check) requestLessonChecks(project, lesson, false);
}
