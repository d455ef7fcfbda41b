/*
 * Lists the stages of the lesson path as numbered sections, and the certification, if there is
 * one, as a last section of its own. Each stage hands its `open` down to its rows, while the
 * certification opens by what all the stages together say. A press on a row calls `onStart`, which
 * passes through unchanged from the page.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReactNode } from 'react';
import type { PathEntry, PathStage } from '../../lessons/lessonPath.ts';

interface LessonStagesProps {
  stages: readonly PathStage[];
  certification: PathEntry | undefined;
  onStart: (id: string) => void;
}

/** Every stage with its lessons. What is not written yet is named, and cannot be pressed. */
export function LessonStages({ certification, onStart, stages }: LessonStagesProps) {
  // A stage that is not earned holds the certification back only if it has a live lesson. With
  // stage one earned and stage two still all unwritten, the certification is open; one live lesson
  // in stage two closes it.
  const isAllDone = stages.every(({ earned, lessons }) => earned || lessons.every(({ live }) => !live));
  // The number shown is the place in the list, not `n`, which serves as key and heading id and so
  // must be unique. With four stages the certification is number 5.
  return (
    <>
      {stages.map(({ lessons, n, name, open }, place) => (
        <Stage key={n} id={`stage-${n}`} number={place + 1} name={name}>
          {lessons.map((lesson) => (
            <LessonRow key={lesson.id} lesson={lesson} open={open} onStart={onStart} />
          ))}
        </Stage>
      ))}
      {certification && (
        <Stage id="stage-last" number={stages.length + 1} name="Certification">
          <LessonRow lesson={certification} open={isAllDone} onStart={onStart} />
        </Stage>
      )}
    </>
  );
}

/**
 * `id` goes on the heading and names the section through `aria-labelledby`.
 */
function Stage({ children, id, name, number }: { id: string; number: number; name: string; children: ReactNode }) {
  return (
    <section aria-labelledby={id}>
      <h3 id={id} className="flex items-baseline gap-2 text-body font-strong">
        <span className="figures font-plain text-ink-3">{number}</span> {name}
      </h3>
      <ol className="mt-1 -ml-2 grid">{children}</ol>
    </section>
  );
}

interface LessonRowProps {
  lesson: PathEntry;
  /** Its stage is. */
  open: boolean;
  /**
   * Gets the row's `resumeId`, not its `id`.
   */
  onStart: (id: string) => void;
}

function LessonRow({ lesson: { done, live, minutes, resumeId, title }, onStart, open }: LessonRowProps) {
  // A row can be pressed only when it is live and its stage is open. The hint is for a live row in
  // a closed stage; one that is not live says "Soon" instead. "Done" wins over both, and a live
  // lesson with 0 minutes shows no time, since `false` draws nothing where a bare 0 would be
  // printed.
  return (
    <li>
      <button
        type="button"
        disabled={!live || !open}
        title={live && !open ? 'Opens when the stages before it are done' : undefined}
        onClick={() => onStart(resumeId)}
        className="flex h-row w-full items-center gap-2 rounded-control px-2 text-left text-read transition-colors enabled:hover:bg-hover enabled:active:bg-press disabled:text-ink-off"
      >
        <span className="grid w-4 flex-none place-items-center">
          {done && <Icon name="check" size={15} className="text-ink-2" />}
        </span>
        <span className="min-w-0 grow truncate">{title}</span>
        <span className="figures text-tool text-ink-3">
          {done ? 'Done' : live ? minutes > 0 && `${minutes} min` : 'Soon'}
        </span>
      </button>
    </li>
  );
}
