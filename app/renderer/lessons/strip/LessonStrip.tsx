import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { useFilm, usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { changeLesson } from '../lessonState.ts';
import { LessonContext, useLesson } from '../useLesson.ts';
import { DoBand } from './DoBand.tsx';
import { LearnStep } from './LearnStep.tsx';

/** Walks the person through the lesson that a project is, one step at a time. */
export function LessonStrip({ project }: { project: Folder }) {
  const here = useLesson(project);
  useLastPicture(here?.built === false);
  if (!here) return null;
  const { closed, lesson, step } = here;
  const close = () => changeLesson(project, { closed: true });
  if (closed) return <LessonReopen title={lesson.title} onOpen={() => changeLesson(project, { closed: false })} />;
  const isLearning = step.phase === 'learn';
  return (
    <LessonContext value={here}>
      <section
        aria-label={`Lesson: ${lesson.title}`}
        data-lesson-strip={lesson.id}
        data-lesson-phase={step.phase}
        className={`flex min-h-0 flex-col px-2.5 text-tool ${isLearning ? 'flex-1' : 'pb-1.5'}`}
      >
        {isLearning ? <LearnStep key={step.id} onClose={close} /> : <DoBand onClose={close} />}
      </section>
    </LessonContext>
  );
}

/** A strip that was closed, on one line. */
function LessonReopen({ onOpen, title }: { title: string; onOpen: () => void }) {
  return (
    <button
      type="button"
      data-lesson-reopen
      onClick={onOpen}
      className="mx-2.5 mb-1 flex h-[34px] flex-none items-center gap-2 rounded-panel bg-hover px-3 text-left text-tool text-ink-2 transition-colors hover:bg-press"
    >
      <Icon name="lesson" size={15} className="flex-none" />
      <span className="min-w-0 flex-1 truncate">Lesson: {title}</span>
      <b className="font-strong text-ink">Show</b>
    </button>
  );
}

/** Films begin in the dark. The one that a lesson is about stands at its end first, from where it plays from the start. */
function useLastPicture(isAsBegun: boolean) {
  const { player } = useFilm();
  const isPainted = usePlayer(({ at }) => at === 'painted');
  const hasClips = useStudio(({ elements }) => elements.length > 0);
  useEffect(() => {
    if (isAsBegun && isPainted && hasClips && player.playhead.time() === 0)
      player.visit(player.store.getState().duration);
  }, [hasClips, isAsBegun, isPainted, player]);
}
