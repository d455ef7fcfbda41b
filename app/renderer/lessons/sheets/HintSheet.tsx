/*
 * Lists the hints shown so far and reveals one more at a press. The count lives in the lesson's
 * state, not in the component, so closing the sheet does not start it again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { changeLesson } from '../lessonState.ts';
import { tellLesson } from '../tellLesson.ts';
import { useHere } from '../useLesson.ts';

/** Hints, one at a time. */
export function HintSheet() {
  const { hintsShown, lesson, project } = useHere();
  const { hints = [], id } = lesson;
  // Also true at once for a lesson without hints, as 0 >= 0, which blocks the button from the
  // start.
  const isAll = hintsShown >= hints.length;
  function showNext() {
    // Told and stored from the same render's count: after two hints both lines say 3.
    tellLesson('hint_shown', { lesson: id, n: 0, shown: hintsShown + 1 });
    changeLesson(project, { hintsShown: hintsShown + 1 });
  }
  return (
    <div className="grid justify-items-start gap-3">
      {hintsShown === 0 ? (
        <p>
          Try it first. A hint nudges you toward the answer without giving it away, and you can ask for up to{' '}
          {hints.length}.
        </p>
      ) : (
        <ol aria-live="polite" className="grid list-decimal gap-2 pl-5 text-read marker:text-ink-3">
          {hints.slice(0, hintsShown).map((hint) => (
            <li key={hint}>{hint}</li>
          ))}
        </ol>
      )}
      <Button kind="line" blocked={isAll ? 'You have seen them all' : null} onClick={showNext}>
        {isAll ? 'No more hints' : hintsShown === 0 ? 'Show a hint' : 'Show another hint'}
      </Button>
    </div>
  );
}
