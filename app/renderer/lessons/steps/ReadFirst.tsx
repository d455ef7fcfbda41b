/*
 * Lays out a lesson's introduction, with the tip only if there is one. It expects an introduction
 * to exist, and its callers see to that: LessonNotesBody returns early without one, and ReadStep
 * asserts it.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';

/** Why the lesson is worth its minutes, and what comes of it. */
export function ReadFirst({ intro: { doneMeans, make, tip, why } }: { intro: NonNullable<Lesson['intro']> }) {
  return (
    <section aria-label="Read first" data-intro className="grid gap-2">
      <h4 className="font-strong text-ink">Read first</h4>
      <p>{why}</p>
      <p>
        <b className="font-strong text-ink">You will make:</b> {make}
      </p>
      <div>
        <b className="font-strong text-ink">Done means:</b>
        <ul className="list-disc pl-4 marker:text-ink-3">
          {doneMeans.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      </div>
      {tip && (
        <p>
          <b className="font-strong text-ink">Tip:</b> {tip}
        </p>
      )}
    </section>
  );
}
