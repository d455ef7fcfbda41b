import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LessonRung, LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { draftOf } from '../composer/draft/draftStore.ts';
import { withoutMarks } from '../composer/references/promptReference.ts';
import { hasWords } from '../composer/references/wordsAndTools.ts';
import { changeLesson, lessonStateOf } from './lessonState.ts';
import { filledSlots, slotKey } from './lessonSteps.ts';
import type { LessonHere } from './useLesson.ts';

/** What a lesson tells of a place in it: what was opened there, and what was put into the box. */
export const placeKey = ({ layer, step }: Pick<LessonHere, 'layer' | 'step'>): string => `${step.id} ${layer}`;

/** The message box holds exactly these words afterwards. Nothing is sent. */
export function placePrompt(project: Folder, words: string): void {
  draftOf(project).setState({ words: withoutMarks(words), asked: {} });
}

/** Puts the request of the present step and layer into the box, and notes that it stands there. */
export function placeHere(here: LessonHere, words: string): void {
  placePrompt(here.project, words);
  const { placed = [] } = lessonStateOf(here.project) ?? {};
  changeLesson(here.project, { placed: [...placed, placeKey(here)] });
}

/** As `placeHere`, unless the person has words of their own there. Answers whether it was done. */
export function offerHere(here: LessonHere, words: string): boolean {
  const { asked, words: present } = draftOf(here.project).getState();
  if (hasWords(present) && (!asked || asked.hasOwn)) return false;
  placeHere(here, words);
  return true;
}

export function promptOfRung({ storyboard, vibe, vocabulary }: NonNullable<Lesson['askIt']>, rung: LessonRung): string {
  return { vibe, vocabulary, storyboard: storyboard.join('\n') }[rung];
}

/** The request that the piece begins with, as the session makes it; nothing where the person writes it. */
export function requestOf(lesson: Lesson, session: LessonSession): string | undefined {
  const { askIt, fillIt, makeIt, unaided } = lesson;
  if (unaided || makeIt.layers?.length) return undefined;
  if (fillIt) return filledSlots(lesson, session) === fillIt.slots.length ? filledText(fillIt, session) : undefined;
  if (askIt && session.rung) return promptOfRung(askIt, session.rung);
  return makeIt.prompt || undefined;
}

function filledText({ slots, text }: NonNullable<Lesson['fillIt']>, { quiz }: LessonSession): string {
  return slots.reduce(
    (filled, { name, options }, place) => filled.replaceAll(`{${name}}`, () => options[quiz[slotKey(place)]!] ?? ''),
    text,
  );
}
