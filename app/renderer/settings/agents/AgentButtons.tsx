/*
 * Turns an action from agentRowView into a button, and offers removal for custom agents. Both
 * AgentList and AgentPage draw these buttons, so the way a setup begins is the same in both.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { removeAgent } from '../../composer/agents/agentChoice.ts';
import { openConnect, signInAgent } from '../../composer/connect/connectAgent.ts';
import type { AgentAction } from './agentRowView.ts';
import { UpdateOffer } from './UpdateControl.tsx';

/** What the app does for an agent that cannot work yet. */
export function SetupButton({ action, row }: { row: EngineRow; action: AgentAction }) {
  const { id, label } = row;
  if (action.kind === 'update') return <UpdateOffer row={row} />;
  // Copy, docs and remove actions get no button from here.
  if (action.kind !== 'setup') return null;
  const { label: words, step } = action;
  function begin() {
    // The connect view is opened at the action's step first. A sign-in is then started at once,
    // while an install step only opens the view.
    openConnect({ project: null, agent: id, step, keepsChoice: true });
    if (step === 'sign-in') void signInAgent(id);
  }
  return (
    <Button kind="solid" aria-label={`${words} ${label}`} onClick={begin}>
      {words}
    </Button>
  );
}

/** For an agent that the person has added themselves. */
export function RemoveButton({ onRemoved, row: { id, label } }: { row: EngineRow; onRemoved?: () => void }) {
  // The callback waits for removeAgent to resolve, so AgentPage goes back only once the removal is
  // through. The list passes no callback.
  return (
    <Button aria-label={`Remove ${label}`} onClick={() => void removeAgent(id).then(onRemoved)}>
      Remove
    </Button>
  );
}
