/*
 * Lays out a lesson as notes to come back to: its film, which waits for a press, then the
 * introduction, the terms and the traps. A part that the lesson lacks leaves no empty heading.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import { ExplainerPlayer } from './ExplainerPlayer.tsx';
import { PlainList } from './PlainList.tsx';
import { ReadFirst } from './ReadFirst.tsx';

/** What the lesson is about, its words, and what helps when something goes wrong. */
export function LessonNotesBody({ lesson: { explainer, intro, nameIt, traps = [] } }: { lesson: Lesson }) {
  // The introduction decides for all of the notes: without it, terms and traps are not shown
  // either.
  if (!intro) return null;
  return (
    <div className="grid gap-4 text-ink-2">
      {explainer && <ExplainerPlayer explainer={explainer} waits />}
      <ReadFirst intro={intro} />
      {nameIt && nameIt.terms.length > 0 && (
        <section>
          <h4 className="font-strong text-ink">Words</h4>
          {nameIt.terms.map(({ plain, tag }) => (
            <p key={tag}>
              <b className="font-strong text-ink">{tag}</b>: {plain}
            </p>
          ))}
        </section>
      )}
      {traps.length > 0 && <PlainList title="If something goes wrong" lines={traps} />}
    </div>
  );
}
