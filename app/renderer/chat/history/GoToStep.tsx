import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import { isActive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useRef, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useRuns } from '../runs/runList.ts';
import { askStill } from './stepStills.ts';

interface GoToStepProps {
  step: string;
  side: 'before' | 'after';
  label?: string;
}

/** Milliseconds that the pointer rests on it before its picture is made. */
const rest = 350;

/** Takes the whole project to where it stood. The film of that time shows while the pointer rests on it. */
export function GoToStep({ step, side, label = side === 'before' ? 'Go back' : 'Bring back' }: GoToStepProps) {
  const { edits, path, player } = useFilm();
  const isBlocked = useRuns(({ runs }) => [...runs.values()].some(isActive));
  const [busy, setBusy] = useState(false);
  const [still, setStill] = useState<string | null>(null);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);

  async function go() {
    setBusy(true);
    try {
      const answer = await desktop.agent.goToStep(path, step, side);
      if (!answer.ok) edits.onNotice(answer.refusal ?? answer.reason);
    } catch (failure) {
      edits.onNotice(failureSentence(failure), 'error');
    } finally {
      setBusy(false);
    }
  }

  return (
    <Tooltip
      disabled={isBlocked}
      label={
        still ? (
          <img alt="" src={still} className="my-1 block w-52 rounded-clip" />
        ) : (
          `The film ${side === 'before' ? 'before' : 'after'} this`
        )
      }
    >
      <Button
        size="tool"
        data-go-back={side}
        busy={busy}
        blocked={isBlocked ? 'Wait for this project’s run to finish.' : null}
        icon={<Icon name={side === 'before' ? 'undo' : 'redo'} size={13} />}
        onPointerEnter={() => {
          const at = player.playhead.time();
          waiting.current = setTimeout(() => void askStill(path, step, side, at).then(setStill), rest);
        }}
        onPointerLeave={() => clearTimeout(waiting.current)}
        onClick={() => void go()}
        className="text-ink-2 data-disabled:bg-transparent"
      >
        {label}
      </Button>
    </Tooltip>
  );
}
