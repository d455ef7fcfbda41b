/*
 * Leads through the practice clips one at a time, each with its visual, its prompt, a question and
 * hints. `clipAt` says which clip is on show, and the answers are read from the session's quiz,
 * where Question saves them. The dots, the hints and the button to the next clip all follow from
 * those two, so only the count of opened hints is kept locally.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useState } from 'react';
import { changeLesson } from '../lessonState.ts';
import { isAnswered, questionKey } from '../lessonSteps.ts';
import { tellLesson } from '../tellLesson.ts';
import { useHere } from '../useLesson.ts';
import { LessonVisual } from './LessonVisual.tsx';
import { MarkedPrompt } from './MarkedPrompt.tsx';
import { Question } from './Question.tsx';

/** Clips with a fault each, one after another. */
export function Practice() {
  const { clipAt, lesson, project, session } = useHere();
  const { practice } = lesson.fixIt!;
  // `clipAt` has to be a place within `practice`; the assertion does not test it.
  const clip = practice[clipAt]!;
  const { hints = [], marks = [], prompt, visual } = clip;
  // Solved means that the saved pick is the right one. A wrong pick makes a clip tried, but not
  // solved.
  const isSolved = (n: number) => session.quiz[questionKey('spot', n)] === practice[n]!.answer;
  const isTried = session.quiz[questionKey('spot', clipAt)] !== undefined;
  // In a lesson of practice only, any pick is enough to move on. Elsewhere the clip has to be
  // solved first.
  const mayGoOn = lesson.practiceOnly ? isTried : isSolved(clipAt);
  // Looks only forward and passes over solved clips: at clip 0, with clip 1 solved, it gives 2.
  // With none left it gives -1, and the test for `next > 0` hides the button.
  const next = practice.findIndex((_clip, n) => n > clipAt && !isSolved(n));
  return (
    <div className="grid justify-items-start gap-3">
      <div className="flex w-full items-center justify-between">
        <span className="figures text-tool text-ink-3">
          Clip {clipAt + 1} of {practice.length}
        </span>
        <PracticeDots count={practice.length} at={clipAt} solved={isSolved} />
      </div>
      <LessonVisual key={clipAt} visual={visual} />
      {prompt && <MarkedPrompt prompt={prompt} marks={marks} />}
      <div className="w-full">
        <Question key={clipAt} question={clip} item="spot" n={clipAt} />
      </div>
      {hints.length > 0 && !isSolved(clipAt) && <StepHints key={`hints ${clipAt}`} hints={hints} clip={clipAt} />}
      {mayGoOn && next > 0 && !isAnswered('spot', practice, session) && (
        <Button kind="line" onClick={() => changeLesson(project, { clipAt: next })}>
          Next clip
        </Button>
      )}
    </div>
  );
}

interface PracticeDotsProps {
  count: number;
  at: number;
  solved: (place: number) => boolean;
}

/**
 * A solved clip counts as done even while it is the current one. The dots are hidden from screen
 * readers because the text beside them already tells the place.
 */
function PracticeDots({ at, count, solved }: PracticeDotsProps) {
  return (
    <span aria-hidden className="flex gap-1">
      {Array.from({ length: count }, (_dot, place) => (
        <i
          key={place}
          data-dot={solved(place) ? 'done' : place === at ? 'current' : 'todo'}
          className="size-1.5 rounded-full bg-line-strong data-[dot=current]:bg-running data-[dot=done]:bg-ink-3"
        />
      ))}
    </span>
  );
}

/**
 * The key given by Practice changes with the clip, so the count starts at 0 again for the next
 * one.
 */
function StepHints({ clip, hints }: { clip: number; hints: readonly string[] }) {
  const { lesson } = useHere();
  const [shown, setShown] = useState(0);
  function showMore() {
    // Reports the count as it will be after this press, so the first hint is told as 1.
    tellLesson('hint_shown', { lesson: lesson.id, n: clip, shown: shown + 1 });
    setShown(shown + 1);
  }
  return (
    <div className="grid justify-items-start gap-1.5">
      {hints.slice(0, shown).map((hint) => (
        <p key={hint} role="status">
          {hint}
        </p>
      ))}
      <Button size="tool" kind="line" blocked={shown >= hints.length ? 'There are no more' : null} onClick={showMore}>
        Show a step
      </Button>
    </div>
  );
}
