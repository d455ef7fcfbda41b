/*
 * Draws the steps of the lesson as a row of thin bars, and takes a press on an earlier one to
 * goToStep. Place against at decides it all: with at = 2, places 0 and 1 are done and can be
 * pressed, place 2 is current and disabled, and those after it are disabled too.
 */
import { useHere } from '../useLesson.ts';
import { goToStep } from './goToStep.ts';

/** The steps as one line. It leads back, never on. */
export function LessonBar() {
  const here = useHere();
  const { at, steps } = here;
  return (
    <ol aria-label="Steps" className="flex flex-none gap-[3px]">
      {steps.map(({ id, label }, place) => (
        <li key={id} className="flex flex-1">
          <button
            type="button"
            aria-label={`Step ${place + 1}: ${label}`}
            aria-current={place === at ? 'step' : undefined}
            title={label}
            data-done={place < at || undefined}
            disabled={place >= at}
            onClick={() => void goToStep(here, place)}
            className="group/step flex-1 rounded-clip py-2"
          >
            <i className="block h-[3px] rounded-[2px] bg-line-strong transition-colors group-aria-[current=step]/step:bg-running group-data-done/step:bg-ink-3 group-enabled/step:group-hover/step:bg-ink" />
          </button>
        </li>
      ))}
    </ol>
  );
}
