/*
 * The dialog for one completed stage, with the earned coat if there is one and the next lesson if
 * there is one. The main button, `Later` and the dialog's own closing all end in `finish`, which
 * hands the choice to `onDone`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffectEvent, useEffect, useRef } from 'react';
import type { LessonPath, PathStage } from '../lessonPath.ts';
import type { Ceremony } from './ceremonyQueue.ts';
import { Confetti } from './Confetti.tsx';
import { skinNames } from './skins.ts';

interface AwardCeremonyProps {
  ceremony: Ceremony;
  stage: PathStage;
  path: LessonPath;
  onShown: () => void;
  /** `wear`: Zibbo puts the earned coat on. `goOn`: to the next lesson. */
  onDone: (way: { wear: boolean; goOn: boolean }) => void;
}

/** A stage is complete. */
export function AwardCeremony({ ceremony: { skin }, onDone, onShown, path, stage }: AwardCeremonyProps) {
  const primary = useRef<HTMLButtonElement>(null);
  // A ref rather than state, because it has to hold at once: a second call before the next render
  // must not report the end again.
  const isOver = useRef(false);
  // AwardCeremonies passes a new `onShown` on each render. As an effect event it can be left out
  // of the dependencies, so showing is not told again with every render.
  const tellShown = useEffectEvent(onShown);
  useEffect(() => tellShown(), []);
  function finish(way: { wear: boolean; goOn: boolean }) {
    if (isOver.current) return;
    isOver.current = true;
    onDone(way);
  }
  const { next, stages } = path;
  // Counted by place in the path, not by `stage.n`: the third of five reads `Stage 3 of 5 is
  // done`.
  const isDone = `Stage ${stages.indexOf(stage) + 1} of ${stages.length} is done`;
  // With a coat and a next lesson this reads `Wear it and go on`, with one of them `Wear it` or
  // `Go on`. With neither it is empty: the button says `Close`, and `Later` is left out.
  const way = [skin && 'Wear it', next && (skin ? 'go on' : 'Go on')].filter(Boolean).join(' and ');
  return (
    <Dialog
      open
      // Whoever catches a piece of confetti has not had enough of it.
      disablePointerDismissal
      onOpenChange={(opens) => !opens && finish({ wear: false, goOn: false })}
      behind={<Confetti />}
      initialFocus={primary}
      className="w-[min(440px,100vw-48px)] text-center"
      title={
        <>
          <span data-agent-skin={skin} className="mt-1 mb-2 grid justify-items-center">
            <Zibbo size={104} />
          </span>
          <span className="text-hero">“{stage.name}” is yours</span>
        </>
      }
      description={skin ? `${isDone}, and Zibbo has a new coat: ${skinNames[skin]}.` : `${isDone}.`}
    >
      <div className="mt-4 grid gap-1">
        <Button
          ref={primary}
          data-primary
          kind="go"
          size="home"
          onClick={() => finish({ wear: skin !== undefined, goOn: next !== undefined })}
        >
          {way || 'Close'}
        </Button>
        {way && (
          <Button size="home" onClick={() => finish({ wear: false, goOn: false })}>
            Later
          </Button>
        )}
      </div>
      {next && (
        <p className="figures mt-2.5 text-read text-ink-3">
          Next: {next.title}
          {next.minutes > 0 && `, ${next.minutes} ${next.minutes === 1 ? 'minute' : 'minutes'}`}
        </p>
      )}
    </Dialog>
  );
}
