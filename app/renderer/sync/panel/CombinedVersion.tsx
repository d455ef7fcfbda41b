import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Say, StepButton } from './PanelParts.tsx';
import type { SyncActions } from './syncActions.ts';

/** The agent has made one film of two, which nobody else has yet. */
export function CombinedVersion({ actions }: { actions: SyncActions }) {
  return (
    <>
      <Say>
        The agent combined both versions here. Play it through first; Undo works as for any of the agent’s edits.
        Sending it makes it the version everyone gets.
      </Say>
      <StepButton actions={actions} icon={<Icon name="cloudUp" size={15} />} onClick={actions.sendCombined}>
        Send combined version
      </StepButton>
    </>
  );
}
