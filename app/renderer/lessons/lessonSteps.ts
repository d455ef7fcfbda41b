import type { Lesson, LessonQuestion } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LessonCheckResult, LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';

export type StepId = 'read' | 'watch' | 'look' | 'see' | 'words' | 'ask' | 'make' | 'check' | 'use';

const labels: Record<StepId, string> = {
  read: 'Read',
  watch: 'Watch',
  look: 'Look',
  see: 'See it',
  words: 'Words',
  ask: 'Ask',
  make: 'Make',
  check: 'Check',
  use: 'Use it',
};

export interface LessonStep {
  id: StepId;
  label: string;
  /** Learning fills the chat's column; in the others the person speaks with the agent. */
  phase: 'learn' | 'do';
}

/** What a lesson has, in the order in which it is taken. */
export function lessonSteps({ askIt, checks, explainer, fixIt, intro, kind, look, momentId, nameIt, seeIt }: Lesson) {
  const isWatched = Boolean(seeIt ?? fixIt);
  // A shot of others, the words for it and the questions about it are one thing to look at.
  const isLookedAt = kind === 'moment' ? isWatched || Boolean(look ?? nameIt) : Boolean(look && !nameIt);
  const has: Record<StepId, boolean> = {
    read: Boolean(intro),
    watch: Boolean(!intro && explainer),
    look: isLookedAt,
    see: !isLookedAt && isWatched,
    words: !isLookedAt && Boolean(nameIt),
    ask: Boolean(askIt),
    make: true,
    check: checks.length > 0,
    use: Boolean(momentId),
  };
  return (Object.keys(labels) as StepId[])
    .filter((id) => has[id])
    .map((id): LessonStep => {
      const phase = id === 'make' || id === 'check' || id === 'use' ? 'do' : 'learn';
      return { id, label: labels[id], phase };
    });
}

export type QuestionItem = 'predict' | 'spot' | 'word';

/** Where the session keeps the answer; `n` counts the questions of one kind from 0. */
export const questionKey = (item: QuestionItem, n: number): string => (item === 'predict' ? item : `${item}${n}`);

export const slotKey = (place: number): string => `fill${place}`;

export function isAnswered(item: QuestionItem, questions: readonly LessonQuestion[], { quiz }: LessonSession): boolean {
  return questions.every(({ answer }, n) => quiz[questionKey(item, n)] === answer);
}

export const filledSlots = ({ fillIt }: Lesson, { quiz }: LessonSession): number =>
  fillIt?.slots.filter((_slot, place) => quiz[slotKey(place)] !== undefined).length ?? 0;

export interface StepFacts {
  lesson: Lesson;
  session: LessonSession;
  /** The present layer is. */
  built: boolean;
  results: readonly LessonCheckResult[] | null;
}

/** None of them has found anything to mend. What could not be confirmed holds nobody up. */
export const hasPassed = (results: StepFacts['results']): boolean =>
  results !== null && results.length > 0 && results.every(({ state }) => state !== 'fail');

/** Whether the way on from a step is open. */
export function nextOpens(step: StepId, { built, lesson, results, session }: StepFacts): boolean {
  const { fixIt, makeIt, nameIt, practiceOnly, seeIt } = lesson;
  const isSeen = () =>
    practiceOnly ||
    (isAnswered('predict', seeIt ? [seeIt] : [], session) && isAnswered('spot', fixIt?.practice ?? [], session));
  const isNamed = () => practiceOnly || isAnswered('word', nameIt?.quiz ?? [], session);
  switch (step) {
    case 'read':
    case 'watch':
      return true;
    case 'look':
      return isNamed() && isSeen();
    case 'see':
      return isSeen();
    case 'words':
      return isNamed();
    case 'ask':
      return session.rung !== null;
    case 'make':
      return built && session.layer >= (makeIt.layers?.length ?? 1) - 1;
    case 'check':
      return hasPassed(results);
    case 'use':
      return session.added !== null;
  }
}
