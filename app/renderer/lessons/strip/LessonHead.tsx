/*
 * Draws the title row of a lesson, with its notes if it has an intro, a button to start over and
 * one to close, and the step bar beneath. The lesson comes from the context, while closing is the
 * caller's business through onClose.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { startLesson } from '../startLesson.ts';
import { useHere } from '../useLesson.ts';
import { LessonBar } from './LessonBar.tsx';
import { LessonNotesToggle } from './LessonNotesToggle.tsx';

export function LessonHead({ onClose }: { onClose: () => void }) {
  const { lesson } = useHere();
  return (
    <>
      <header className="-mr-1 flex min-h-[26px] flex-none items-center">
        <h2
          title={lesson.title}
          className="cut-wide line-clamp-2 min-w-0 flex-1 text-body leading-[18px]! tracking-[-0.01em]"
        >
          {lesson.title}
        </h2>
        {lesson.intro && <LessonNotesToggle />}
        <StartOverButton lesson={lesson.id} />
        <IconButton size="tool" label="Close lesson" onClick={onClose}>
          <Icon name="close" size={15} />
        </IconButton>
      </header>
      <LessonBar />
    </>
  );
}

function StartOverButton({ lesson }: { lesson: string }) {
  const [hasFailed, setFailed] = useState(false);
  // The earlier failure is cleared first, so the hint returns to its usual words during a new try.
  // A rejected start sets it again; success needs nothing more here.
  function startOver() {
    setFailed(false);
    startLesson(lesson, { fresh: true }).catch(() => setFailed(true));
  }
  return (
    <IconButton
      size="tool"
      label="Start over"
      hint={hasFailed ? "Couldn't start over. Try again." : 'Start over in a fresh project'}
      onClick={startOver}
    >
      <Icon name="rerun" size={15} />
    </IconButton>
  );
}
