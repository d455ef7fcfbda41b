/*
 * Draws the button that takes the project to before or after one step of its history, with a
 * picture of the film at that side as its tooltip. `useHistoryOff` blocks both button and picture
 * while a run is active. The press goes through `useStepPress`, which gives back the busy state
 * and the words of a refusal.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStepPress } from '../usePress.ts';
import { useHistoryOff } from './historySteps.ts';
import { StillTooltip } from './StillTooltip.tsx';

interface GoToStepProps {
  step: string;
  side: 'before' | 'after';
  label?: string;
  className?: string;
}

/**
 * The short form comes first, for containers narrower than 400 px; the long one takes its place
 * from there on.
 */
const labels = { before: ['Go back', 'Go back to before this'], after: ['Bring back', 'Go on to after this'] };

/** Takes the whole project to where it stood. It stands in a row that wraps: a refusal takes the line below. */
export function GoToStep({ className = '', label, side, step }: GoToStepProps) {
  // A given label stands at both widths.
  const [short, long] = label ? [label, label] : labels[side];
  const { path, player } = useFilm();
  const off = useHistoryOff();
  const { busy, refused, step: go } = useStepPress();
  // The playhead is handed down as a function, so the picture is of the moment at which the
  // pointer enters, not of the last drawing. The refusal is a sibling of the button, which lets it
  // take a full line of the parent's row.
  return (
    <>
      <StillTooltip
        step={step}
        side={side}
        at={player.playhead.time}
        disabled={off !== null}
        label={`The film ${side} this`}
      >
        <Button
          size="tool"
          data-go-back={side}
          busy={busy}
          blocked={off}
          icon={<Icon name={side === 'before' ? 'undo' : 'redo'} size={13} />}
          onClick={() => go(() => desktop.agent.goToStep(path, step, side))}
          className={`-mr-2 px-2! text-ink-2 data-disabled:bg-transparent ${className}`}
        >
          <span className="@min-[400px]:hidden">{short}</span>
          <span className="hidden @min-[400px]:inline">{long}</span>
        </Button>
      </StillTooltip>
      {refused && (
        <span role="status" className="w-full text-ink-2">
          {refused}
        </span>
      )}
    </>
  );
}
