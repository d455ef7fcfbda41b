import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LessonCheckResult } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readLessons, useLessons } from '../lessonList.ts';
import { offerHere } from '../lessonPrompts.ts';
import { changeLesson, lessonStateOf } from '../lessonState.ts';
import { lessonHere } from '../useLesson.ts';

interface Ask {
  lesson: Lesson;
  /** The person has asked for it. */
  counted: boolean;
}

/** The checks that are under way, by project. `next`: what was asked for meanwhile, in one. */
const underWay = new Map<Folder, { next?: Ask }>();

/** Looks at the piece. However often it is asked for meanwhile, it is done once more. */
export function requestLessonChecks(project: Folder, lesson: Lesson, counted: boolean): void {
  const running = underWay.get(project);
  if (running) running.next = { lesson, counted: counted || running.next?.counted === true };
  else void run(project, { lesson, counted });
}

async function run(project: Folder, { counted, lesson }: Ask): Promise<void> {
  const own: { next?: Ask } = {};
  underWay.set(project, own);
  changeLesson(project, { checking: true, problem: null });
  const results = await desktop.lessons.runChecks(project, { counted }).catch(() => undefined);
  underWay.delete(project);
  // What was found is older than the wish to look again.
  if (own.next) return run(project, own.next);
  changeLesson(project, { checking: false, problem: results ? null : "Couldn't check your piece. Try again." });
  if (results) await take(project, lesson, results);
}

const isDone = ({ id }: Lesson) => useLessons.getState().list?.progress[id]?.doneAt !== undefined;

async function take(project: Folder, lesson: Lesson, results: readonly LessonCheckResult[]): Promise<void> {
  const wasDone = isDone(lesson);
  offerFix(project, lesson, results);
  changeLesson(project, { results, hasJustPassed: false });
  // What was found may have ended the lesson, and its stage.
  await readLessons();
  changeLesson(project, { hasJustPassed: !wasDone && isDone(lesson) });
}

/** Checks of what the person does themselves: no agent can mend that for them. */
const ownDoing = new Set(['briefAsk', 'pointedAt', 'handEdit', 'moved', 'untouched', 'exported']);

/** A request that mends what was found waits in the message box, unless the lesson is about finding the words. */
function offerFix(project: Folder, lesson: Lesson, results: readonly LessonCheckResult[]) {
  const state = lessonStateOf(project);
  if (!state || lesson.unaided) return;
  const kinds = new Map(lesson.checks.map(({ id, type }) => [id, type]));
  const found = results.filter((result) => result.state === 'fail' && !ownDoing.has(kinds.get(result.id)!));
  if (found.length === 0) return;
  const lines = found.map(({ detail, why }) => `- ${why} Now: ${detail}`);
  offerHere(
    lessonHere(project, state),
    ['This is not so yet. Put it right, and leave everything else as it is:', ...lines].join('\n'),
  );
}
