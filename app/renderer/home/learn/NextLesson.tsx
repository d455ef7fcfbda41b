/*
 * Card for the lesson to take next: its stage, its title, a line of facts and a button that hands
 * `resumeId` to `onStart`. The module-level `shownLast` outlives the component, so a newly mounted
 * card can tell whether another lesson was shown before it and, if so, fade in.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useEffect, useState } from 'react';
import type { PathEntry } from '../../lessons/lessonPath.ts';

/** The one that was shown last, for as long as the page lives. */
let shownLast: string | undefined;

interface NextLessonProps {
  next: PathEntry;
  stage: string;
  onStart: (id: string) => void;
}

export function NextLesson({ next, onStart, stage }: NextLessonProps) {
  const { id, isBegun, minutes, parts, resumeId, title } = next;
  // False for a lesson of one part, which the filter below drops. With parts a and b and
  // `resumeId` b it reads "Part 2 of 2", and the minutes then get "in all".
  const part = parts.length > 1 && `Part ${parts.indexOf(resumeId) + 1} of ${parts.length}`;
  const facts = [part, minutes > 0 && `${minutes} min${part ? ' in all' : ''}`].filter(Boolean).join(' · ');
  // Worked out at the first render and kept until unmount, so a later render does not undo the
  // entrance. The very first card of the page has nothing to compare with and stands still.
  const [hasArrived] = useState(shownLast !== undefined && shownLast !== id);
  // Written after the render is committed, so the comparison above still sees the earlier lesson.
  useEffect(() => void (shownLast = id), [id]);
  return (
    <div className="@container">
      <section
        data-next-lesson={id}
        data-arrived={hasArrived || undefined}
        aria-label="Next lesson"
        className="grid grid-cols-[1fr_auto] items-center gap-4 rounded-sheet bg-field p-5 transition-[opacity,translate] duration-(--time-panel) @max-[520px]:grid-cols-1 data-arrived:starting:translate-y-2 data-arrived:starting:opacity-0"
      >
        <div className="min-w-0">
          <p className="text-read text-ink-2">{stage}</p>
          <h3 className="cut-wide text-title">{title}</h3>
          <p className="figures mt-0.5 text-read text-ink-3">{facts}</p>
        </div>
        <Button kind="go" size="home" className="justify-self-start" onClick={() => onStart(resumeId)}>
          {isBegun ? 'Go on with the lesson' : 'Start the lesson'}
        </Button>
      </section>
    </div>
  );
}
