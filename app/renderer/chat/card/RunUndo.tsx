import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { useHistoryOff } from '../history/historySteps.ts';
import { countOf } from '../model/fileEditWords.ts';
import { useStepPress } from '../usePress.ts';

/** Takes back all that a run changed, and brings it back. What holds now comes with the job. */
export function RunUndo({ job }: { job: AgentJob }) {
  const { historyEntryId, historyPeers: peers = [], id, partlyUndone, shipped, undoEntryId } = job;
  const { busy, refused, step } = useStepPress();
  const off = useHistoryOff();
  if (!historyEntryId || shipped) return null;
  const isOut = undoEntryId !== undefined && !partlyUndone;
  const below = 'w-full px-2 text-tool';
  return (
    <>
      <span className="flex items-center gap-0.5">
        {(isOut || partlyUndone) && (
          <span className="pl-2 text-tool text-ink-3">{partlyUndone ? 'Partly undone' : 'Undone'}</span>
        )}
        <Button
          size="tool"
          data-run-undo={isOut ? 'redo' : 'undo'}
          busy={busy}
          blocked={off}
          icon={<Icon name={isOut ? 'redo' : 'undo'} size={14} />}
          onClick={() => step(() => (isOut ? desktop.agent.redo(id) : desktop.agent.undo(id)))}
          className="px-2! text-ink-2 data-disabled:bg-transparent"
        >
          {isOut ? 'Redo' : 'Undo'}
          {peers.length > 0 && (peers.length === 1 ? ' both' : ` all ${peers.length + 1}`)}
        </Button>
      </span>
      {peers.length > 0 && (
        <span data-run-undo-peers className={`${below} text-ink-3`}>
          {countOf(peers.length, 'other run')} wrote at the same time; those changes go with these.
        </span>
      )}
      {refused && (
        <span role="status" className={`${below} text-ink-2`}>
          {refused}
        </span>
      )}
    </>
  );
}
