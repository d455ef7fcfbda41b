import { useEffect, useRef, type ReactNode } from 'react';
import { WorkflowNudge } from '../../composer/nudges/WorkflowNudge.tsx';
import { homePlace } from '../../composer/prompt/promptPlace.ts';
import { usePrompt, type Prompt } from '../../composer/prompt/usePrompt.tsx';
import { typedWords } from '../../composer/references/promptReference.ts';
import { isRemix } from '../../composer/slots/remixClosing.ts';
import { holdsCommand } from '../../frame/platform.ts';
import { GoRow } from './GoRow.tsx';
import { PeekingZibbo } from './PeekingZibbo.tsx';

interface StartBarProps {
  label: string;
  placeholder: string;
  words: string;
  onChange: (words: string) => void;
  /** Other words are being written for these, which stay as they are until then. */
  rewriting?: boolean;
  /** A film is on its way. */
  starting: boolean;
  /** Why it has not begun. */
  error: string | null;
  /** Why it cannot begin yet. */
  waiting: string | null;
  /** `asWritten`: the person wants no other way of working for these words. */
  onGo: (how?: { asWritten: boolean }) => void;
  autoFocus?: boolean;
  typesPlaceholder?: boolean;
  /** What the film is made from, above the words. */
  top?: ReactNode;
  files?: Parameters<typeof usePrompt>[0]['files'];
  /** Behind the button that adds things. */
  chips?: ReactNode;
  /** Beside the microphone. */
  tool?: ReactNode;
  /** What the film cannot begin without. */
  lacks?: ReactNode;
  /** The film follows a reference video; `isCopy`: nothing is said about what shall be otherwise. */
  follows?: { isCopy: boolean; besideGo: ReactNode };
  /** Hears of the prompt after each drawing, until the answered stop. */
  follow?: (prompt: Prompt) => () => void;
}

/** The sheet on which a film is described, and the button that sets it going. */
export function StartBar({
  chips,
  error,
  files,
  follow,
  follows,
  lacks,
  onChange,
  onGo,
  rewriting = false,
  starting,
  tool,
  top,
  waiting,
  words,
  ...field
}: StartBarProps) {
  const prompt = usePrompt({
    ...field,
    surface: 'home',
    place: homePlace,
    locked: starting || rewriting,
    value: words,
    onChange,
    files,
    chips,
    onKeyDown(event) {
      if (event.key !== 'Enter' || (event.shiftKey && !holdsCommand(event))) return false;
      go();
      return true;
    },
  });
  /** As the words stand by then: a file may have been asked for meanwhile. */
  const latestGo = useRef(go);
  useEffect(() => {
    latestGo.current = go;
    return follow?.(prompt);
  });

  function go() {
    if (!starting && !waiting && !prompt.asksForPick(() => latestGo.current())) onGo();
  }

  const { dictation, dropHint, editor, foot, frame, notice, strip } = prompt;
  return (
    <>
      <div className="relative flex min-h-[200px] flex-[0_1_420px] flex-col">
        <PeekingZibbo />
        <div {...frame} className="relative flex min-h-0 flex-1 flex-col rounded-sheet bg-raised p-3.5 shadow-sheet">
          {top}
          <div className="flex flex-none">{strip}</div>
          <div
            aria-busy={rewriting || undefined}
            className="min-h-0 flex-1 px-1.5 py-3.5 text-prompt transition-opacity aria-busy:animate-pulse aria-busy:opacity-60 motion-reduce:animate-none!"
          >
            {editor}
          </div>
          {notice || lacks}
          {!follows && <WorkflowNudge prompt={prompt} onSend={() => onGo({ asWritten: true })} />}
          <div className="-mx-1 -mb-1 flex items-center gap-0.5">
            {foot}
            {tool}
            {dictation}
          </div>
          {dropHint}
        </div>
      </div>
      <GoRow
        starting={starting}
        waiting={waiting}
        error={error}
        isRemix={follows !== undefined || isRemix(words)}
        isCopy={follows?.isCopy ?? (isRemix(words) && typedWords(words) === '')}
        onGo={go}
      >
        {follows?.besideGo}
      </GoRow>
    </>
  );
}
