import { Button } from '@vantora/kit/controls/Button.tsx';
import { useState } from 'react';
import { Confetti } from '../award/Confetti.tsx';
import { useLessons } from '../lessonList.ts';
import { nextAfterPart, type LessonPath } from '../lessonPath.ts';
import { startLesson } from '../startLesson.ts';
import { useHere } from '../useLesson.ts';

/** The lesson is done: what was learnt, and what comes next. */
export function DoneCard() {
  const { at, hasJustPassed, lesson, results, steps } = useHere();
  const path = useLessons((lessons) => lessons.path);
  const next = path && (nextAfterPart(path, lesson.id) ?? leftOf(path, lesson.id));
  const [hasFailed, setFailed] = useState(false);
  // Where nothing could be confirmed, nobody has seen that it is.
  const hasPassed = results?.some(({ state }) => state === 'pass');
  const isUnsure = results?.some(({ state }) => state === 'unverified');
  function goOn() {
    setFailed(false);
    startLesson(next!.id).catch(() => setFailed(true));
  }
  return (
    <section data-lesson-done aria-label="Lesson done" className="relative grid justify-items-start gap-2.5">
      {hasJustPassed && <Confetti burst />}
      {hasPassed && <p>You have finished “{lesson.title}”.</p>}
      {isUnsure && (
        <p className="text-waiting">
          No check failed. Ask Zibbo to check the ones it could not confirm and say what it sees.
        </p>
      )}
      {next && (
        <Button kind={at < steps.length - 1 ? 'line' : 'go'} className="max-w-full" onClick={goOn}>
          <span className="truncate">Next: {next.title}</span>
        </Button>
      )}
      {hasFailed && (
        <p role="alert" className="text-failed">
          Couldn't start that lesson. Try again.
        </p>
      )}
    </section>
  );
}

/** Whoever has gone ahead to the last lesson goes back to what they have left out, or on to the end of the path. */
function leftOf({ next }: LessonPath, part: string) {
  return next && !next.parts.includes(part) ? { id: next.resumeId, title: next.title } : null;
}
