import { Button } from '@vantora/kit/controls/Button.tsx';
import type { LessonLayer } from '@vantora/studio-contracts/lessons/lesson.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { placeHere } from '../lessonPrompts.ts';
import { showSheet } from '../lessonSheets.ts';
import { tellLesson } from '../tellLesson.ts';
import { useHere } from '../useLesson.ts';
import { NotedPrompt } from './NotedPrompt.tsx';

/** The request of a layer, explained, on its way into the message box. */
export function TryIt({ layer: { notes, prompt } }: { layer: LessonLayer }) {
  const here = useHere();
  const { built, layer, lesson } = here;
  function tryIt() {
    tellLesson('try_it', { lesson: lesson.id, layer, again: built });
    placeHere(here, prompt);
    // The agent's work is seen where the sheet was.
    showSheet(here, null);
    focusComposer();
  }
  return (
    <>
      <NotedPrompt prompt={prompt} notes={notes} />
      {/* In reach however far the sheet is scrolled. */}
      <div className="sticky top-0 bottom-0 z-1 -my-1 bg-raised py-1">
        <Button data-try-it kind={built ? 'line' : 'go'} className="w-full" onClick={tryIt}>
          {built ? 'Try it again' : 'Try it'}
        </Button>
      </div>
    </>
  );
}
