/*
 * Offers the newer version of an agent as a chip, and turns the same chip into a progress sign and
 * then a retry button. The state comes from `useAgentUpdate`; a press only starts `updateAgent`.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useAgentUpdate } from '../../composer/agents/agentUpdates.ts';
import { updateAgent } from '../../composer/agents/updateAgent.ts';
import { HeadChip } from './HeadChip.tsx';

/** In the chat's head, while the agent has a newer version. */
export function UpdateChip({ row }: { row: EngineRow }) {
  const update = useAgentUpdate(row);
  if (!update) return null;
  const { failure, running } = update;
  // Running goes before failure, so a retry does not read as failed. A failure without a message
  // leaves just "Press to retry."
  const name = running
    ? `Updating ${row.label}`
    : failure
      ? [failure.message, 'Press to retry.'].filter(Boolean).join(' ')
      : `Update ${row.label}`;
  // The chip is only marked as disabled, so the click handler itself has to ignore presses during
  // a run.
  return (
    <HeadChip
      aria-label={name}
      title={name}
      aria-disabled={running}
      data-harness-update={running ? 'running' : 'offer'}
      className={failure && !running ? 'text-failed!' : ''}
      onClick={() => void (running || updateAgent(row.id))}
    >
      {running ? <Spinner /> : <Icon name="update" size={15} />}
      <span data-update-words className="in-data-[folded~=update]:hidden">
        {running ? 'Updating…' : 'Update'}
      </span>
    </HeadChip>
  );
}
