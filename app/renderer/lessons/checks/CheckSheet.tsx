/*
 * Sums up the last check results of the present lesson: a count with a ring on top, the closing
 * card where a path lesson has passed, then the single rows. Everything is drawn from the one
 * `results` that `useHere` gives, so count, card and rows agree.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressCircle } from '@vantora/kit/marks/ProgressCircle.tsx';
import type { LessonCheckResult } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import { hasPassed } from '../lessonSteps.ts';
import { useHere } from '../useLesson.ts';
import { CheckRows } from './CheckRows.tsx';
import { DoneCard } from './DoneCard.tsx';

/** How the last checks went, and what the person can go on with. */
export function CheckSheet() {
  const { lesson, results } = useHere();
  // Absent results draw nothing; an empty list does get past this.
  if (!results) return null;
  return (
    <div className="grid gap-2.5">
      <CheckCount results={results} />
      {lesson.kind === 'path' && hasPassed(results) && <DoneCard />}
      <CheckRows results={results} />
    </div>
  );
}

function CheckCount({ results }: { results: readonly LessonCheckResult[] }) {
  // An unverified result is no pass: with 3 passes and 1 unverified it reads 3 of 4, and the ring
  // stands at 0.75.
  const passes = results.filter(({ state }) => state === 'pass').length;
  // Also true for no results at all, which keeps the fraction below from dividing by zero.
  const isWhole = passes === results.length;
  return (
    <div className="flex items-center gap-3">
      {isWhole ? <DoneRing size={36} /> : <ProgressCircle size={36} thickness={3} fraction={passes / results.length} />}
      <div>
        <p className="figures text-read font-strong text-ink">
          {passes} of {results.length} checks pass
        </p>
        <p className="text-ink-3">Read from your project and the render.</p>
      </div>
    </div>
  );
}

/**
 * The tick scales with the ring: 36 gives 19.8, rounded to 20.
 */
function DoneRing({ size }: { size: number }) {
  return (
    <span
      data-ring="done"
      className="grid flex-none place-items-center rounded-full bg-accent text-on-accent transition-[scale] duration-(--time-move) starting:scale-75"
      style={{ width: size, height: size }}
    >
      <Icon name="check" size={Math.round(size * 0.55)} />
    </span>
  );
}
