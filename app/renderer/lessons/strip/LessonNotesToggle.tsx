import { Button } from '@vantora/kit/controls/Button.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useRef } from 'react';
import { LessonNotesBody } from '../steps/LessonNotesBody.tsx';
import { tellLesson } from '../tellLesson.ts';
import { useHere } from '../useLesson.ts';

/** What the lesson began with, to be read again at any step. */
export function LessonNotesToggle() {
  const { lesson, step } = useHere();
  const toggle = useRef<HTMLButtonElement>(null);
  return (
    <Popover
      aria-label="Lesson notes"
      // As wide as the lesson, and not over the film.
      anchor={() => toggle.current!.closest('header')}
      onOpenChange={(opens) => opens && tellLesson('notes_opened', { lesson: lesson.id, step: step.id })}
      className="max-h-[60vh] w-(--anchor-width) min-w-[280px] overflow-y-auto p-4! text-read!"
      trigger={
        <Button ref={toggle} size="tool" className="px-2! font-plain!">
          Notes
        </Button>
      }
    >
      <LessonNotesBody lesson={lesson} />
    </Popover>
  );
}
