import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { isActive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useRuns } from '../runs/runList.ts';
import { StillTooltip } from './StillTooltip.tsx';

interface GoToStepProps {
  step: string;
  side: 'before' | 'after';
  label?: string;
}

/** Takes the whole project to where it stood. */
export function GoToStep({ step, side, label = side === 'before' ? 'Go back' : 'Bring back' }: GoToStepProps) {
  const { edits, path, player } = useFilm();
  const isBlocked = useRuns(({ runs }) => [...runs.values()].some(isActive));
  const [busy, setBusy] = useState(false);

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
    <StillTooltip
      step={step}
      side={side}
      at={player.playhead.time}
      disabled={isBlocked}
      label={`The film ${side === 'before' ? 'before' : 'after'} this`}
    >
      <Button
        size="tool"
        data-go-back={side}
        busy={busy}
        blocked={isBlocked ? 'Wait for this project’s run to finish.' : null}
        icon={<Icon name={side === 'before' ? 'undo' : 'redo'} size={13} />}
        onClick={() => void go()}
        className="text-ink-2 data-disabled:bg-transparent"
      >
        {label}
      </Button>
    </StillTooltip>
  );
}
