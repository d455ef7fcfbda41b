import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import type { HistoryRow } from '@vantora/studio-contracts/history/historyStep.ts';
import { stepName } from '@vantora/studio-contracts/history/stepName.ts';
import { useEffect, useState } from 'react';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { GoToStep } from './GoToStep.tsx';
import { useHistorySteps } from './historySteps.ts';

/** Stands where the project is now, while what came after it is taken out. */
export function WentBack({ step }: { step: HistoryRow }) {
  const { project } = useChatPlace();
  const steps = useHistorySteps((history) => history.steps);
  // An edit made since has ended what the key could bring back.
  const [keyApplies, setKeyApplies] = useState(false);
  useEffect(() => {
    desktop.agent.canStep(project.path).then((can) => setKeyApplies(can?.redo === true), console.warn);
  }, [project.path, steps]);
  return (
    <div
      role="group"
      aria-label="Went back"
      data-went-back={step.id}
      className="flex flex-wrap items-center gap-x-2 py-1 text-ink-2"
    >
      <span className="min-w-0 flex-1">
        Went back to before “{stepName(step)}”{keyApplies && `. ${showCombo('mod+shift+z')} puts it back`}
      </span>
      <GoToStep step={step.id} side="after" label="Redo" />
    </div>
  );
}
