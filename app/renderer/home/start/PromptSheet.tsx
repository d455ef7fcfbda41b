/*
 * Puts the prompt of Home on a sheet and binds it to the start store: words come from there, and
 * changes go back there. `usePrompt` supplies the pieces, which are only arranged here. Enter and
 * the nudge both lead to `startFilm`, the nudge with `asWritten`. While a film is starting, the
 * prompt is locked.
 */
import { WorkflowNudge } from '../../composer/nudges/WorkflowNudge.tsx';
import { homePlace } from '../../composer/prompt/promptPlace.ts';
import { usePrompt } from '../../composer/prompt/usePrompt.tsx';
import { holdsCommand } from '../../frame/platform.ts';
import { PeekingZibbo } from './PeekingZibbo.tsx';
import { startFilm } from './startFilm.ts';
import { useStart } from './startStore.ts';

/** The sheet on which a film is described. */
export function PromptSheet() {
  const prompt = usePrompt({
    surface: 'home',
    place: homePlace,
    autoFocus: true,
    label: 'What is the film about?',
    placeholder: 'Say what the film is about, how long it is, and what it should feel like.',
    locked: useStart((start) => start.starting),
    value: useStart((start) => start.words),
    onChange: (words) => useStart.setState({ words, error: null }),
    onKeyDown(event) {
      // Enter starts, and so does Shift+Enter with the command key held; Shift+Enter alone answers
      // false and is left to the editor.
      if (event.key !== 'Enter' || (event.shiftKey && !holdsCommand(event))) return false;
      // `prompt` may be named inside its own making because this runs only at a key press, after
      // it has been assigned. If `asksForPick` answers true, nothing starts, yet the key still
      // counts as handled.
      if (!prompt.asksForPick()) void startFilm();
      return true;
    },
  });
  const { dictation, dropHint, editor, foot, frame, strip } = prompt;
  return (
    <div className="relative flex min-h-[200px] flex-[0_1_420px] flex-col">
      <PeekingZibbo />
      <div {...frame} className="relative flex min-h-0 flex-1 flex-col rounded-sheet bg-raised p-3.5 shadow-sheet">
        <div className="flex flex-none">{strip}</div>
        <div className="min-h-0 flex-1 px-1.5 py-3.5 text-prompt">{editor}</div>
        <WorkflowNudge prompt={prompt} onSend={() => void startFilm({ asWritten: true })} />
        <div className="-mx-1 -mb-1 flex items-center gap-0.5">
          {foot}
          {dictation}
        </div>
        {dropHint}
      </div>
    </div>
  );
}
