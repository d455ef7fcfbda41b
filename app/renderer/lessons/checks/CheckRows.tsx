/*
 * Draws check results as a list, one row for each in the order given. The `data-state` on a row
 * carries its state to the styles of everything inside it, so the colours and weight of a failed
 * row follow from that one attribute, while icon and spoken word come from `states`.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { LessonCheckResult } from '@vantora/studio-contracts/lessons/lessonSession.ts';

/**
 * Keyed by the state type, so a state added there does not compile until it has an icon and a
 * word. `spoken` is for screen readers, which get nothing of the state from the colours.
 */
const states: Record<LessonCheckResult['state'], { icon: IconName; spoken: string }> = {
  pass: { icon: 'check', spoken: 'Passes' },
  fail: { icon: 'close', spoken: 'Needs work' },
  unverified: { icon: 'help', spoken: 'Not confirmed' },
};

interface CheckRowsProps {
  results: readonly LessonCheckResult[];
  /** What was found where all is well is left out. */
  short?: boolean;
}

/** What each check looked for, and what it found. Only what needs work stands out. */
export function CheckRows({ results, short = false }: CheckRowsProps) {
  // `short` takes the detail from passed rows only: a failed or unconfirmed one keeps it. A `fix`
  // shows on failed rows alone.
  return (
    <ul data-lesson-checks className="mt-1.5">
      {results.map(({ detail, fix, id, state, why }) => (
        <li
          key={id}
          data-check={id}
          data-state={state}
          className="group/check flex gap-2 py-[3px] text-ink-2 data-[state=fail]:text-ink"
        >
          <Icon
            name={states[state].icon}
            size={14}
            className="mt-px flex-none text-ink-3 group-data-[state=fail]/check:text-failed"
          />
          <div className="min-w-0 flex-1">
            <span className="sr-only">{states[state].spoken}: </span>
            <span className="group-data-[state=fail]/check:font-strong">{why}</span>
            {state === 'unverified' && <span className="block text-ink-3">Couldn't confirm</span>}
            {detail && !(short && state === 'pass') && (
              <span className="block text-ink-3 group-data-[state=fail]/check:text-failed">{detail}</span>
            )}
            {state === 'fail' && fix && <span className="block text-ink-2">{fix}</span>}
          </div>
        </li>
      ))}
    </ul>
  );
}
