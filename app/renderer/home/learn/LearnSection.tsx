/*
 * Shows the whole page of lessons from what `useLessons` holds: the next lesson, the stages of the
 * path, the progress and the lessons about single shots. It asks for the lessons once when it
 * mounts and waits until both `list` and `path` are there. Every start goes through `startFrom`,
 * which remembers the kind that failed, so that the message stands beside the lessons it is about.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { BrokenPart } from '@vantora/kit/pieces/BrokenPart.tsx';
import { useEffect, useState } from 'react';
import { CommunityLinks } from '../../frame/CommunityLinks.tsx';
import { useFlag } from '../../frame/flags.ts';
import { SkinSwitcher } from '../../lessons/award/SkinSwitcher.tsx';
import { readLessons, useLessons } from '../../lessons/lessonList.ts';
import { startLesson } from '../../lessons/startLesson.ts';
import { HowLessonsWork } from './HowLessonsWork.tsx';
import { LessonStages } from './LessonStages.tsx';
import { MomentLessons } from './MomentLessons.tsx';
import { NextLesson } from './NextLesson.tsx';

/** The page of lessons. It draws nothing before they are read. */
export function LearnSection() {
  const { hasFailed, list, path } = useLessons();
  const hasCommunity = useFlag('desktop-new-home');
  const [error, setError] = useState<'path' | 'moment' | null>(null);
  // `void` drops the promise, because an effect may return only a cleanup function.
  useEffect(() => void readLessons(), []);
  // A failed read is told only while there is nothing to show; trying again calls the same
  // `readLessons`.
  if (!list || !path) {
    return (
      hasFailed && (
        <BrokenPart message="The lessons could not be read." action="Try again" onAction={() => void readLessons()} />
      )
    );
  }

  // Takes the kind first and answers the handler for an id. The old error is cleared before the
  // start, so a second failure shows afresh.
  const startFrom = (kind: Lesson['kind']) => (id: string) => {
    setError(null);
    startLesson(id).catch(() => setError(kind));
  };
  // One `error` serves both places: with `moment` set, the path's message is null.
  const failed = (kind: Lesson['kind']) => (error === kind ? "Couldn't start that lesson. Try again." : null);
  const { certification, count, done, next, stages } = path;
  const moments = list.lessons.filter(({ kind }) => kind === 'moment');
  // Compared by identity, so `next` has to be the same object that its stage holds. If no stage
  // holds it, the heading falls back to the words for a finished path.
  const nextStage = stages.find(({ lessons }) => lessons.some((lesson) => lesson === next));
  // The bar gets `done / count`, so 3 of 12 gives 0.25; a count of 0 gives 0 instead of a division
  // by zero.
  return (
    <section
      id="learn"
      data-learn
      aria-labelledby="learn-head"
      className="mx-auto grid w-full max-w-[960px] content-start gap-7 pb-9"
    >
      {next && (
        <NextLesson
          key={next.id}
          next={next}
          stage={nextStage?.name ?? 'The whole path is done'}
          onStart={startFrom('path')}
        />
      )}
      {failed('path') && (
        <p role="alert" className="text-read text-failed">
          {failed('path')}
        </p>
      )}
      <h2 id="learn-head" className="cut-wide text-title">
        Learn Vantora
      </h2>
      {hasCommunity && (
        <nav aria-label="Community" data-learn-community className="-mt-4 flex gap-1 empty:hidden">
          <CommunityLinks from="learn" />
        </nav>
      )}
      <LessonStages stages={stages} certification={certification} onStart={startFrom('path')} />
      <HowLessonsWork />
      <div className="flex items-center gap-4 text-read text-ink-2">
        <ProgressBar fraction={count > 0 ? done / count : 0} label="Lessons done" className="grow" />
        <span className="figures flex-none">
          {done} of {count} lessons done
        </span>
      </div>
      <SkinSwitcher from="home" />
      {moments.length > 0 && <MomentLessons lessons={moments} error={failed('moment')} onStart={startFrom('moment')} />}
    </section>
  );
}
