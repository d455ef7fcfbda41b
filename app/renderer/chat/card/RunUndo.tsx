import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { useRuns } from '../runs/runList.ts';

/** Takes back all that a run changed, and brings it back. What holds now comes with the job. */
export function RunUndo({ job }: { job: AgentJob }) {
  const { historyEntryId, historyPeers = [], id, partlyUndone, shipped, undoEntryId } = job;
  const [busy, setBusy] = useState(false);
  const [refused, setRefused] = useState('');
  const isBlocked = useRuns(({ runs }) => [...runs.values()].some(isActive));
  if (!historyEntryId || shipped) return null;
  const isOut = undoEntryId !== undefined && !partlyUndone;

  async function step() {
    setBusy(true);
    setRefused('');
    try {
      const answer = await (isOut ? desktop.agent.redo(id) : desktop.agent.undo(id));
      if (!answer.ok) setRefused(answer.refusal ?? answer.reason);
    } catch (failure) {
      setRefused(failureSentence(failure));
    } finally {
      setBusy(false);
    }
  }

  return (
    <>
      {refused && (
        <span role="status" className="min-w-0 text-tool text-ink-2">
          {refused}
        </span>
      )}
      {(isOut || partlyUndone) && !refused && (
        <span className="text-tool text-ink-3">{partlyUndone ? 'Partly undone' : 'Undone'}</span>
      )}
      <Button
        size="tool"
        data-run-undo={isOut ? 'redo' : 'undo'}
        busy={busy}
        blocked={isBlocked ? 'Wait for this project’s run to finish.' : null}
        title={historyPeers.length > 0 ? 'Other runs wrote at the same time; their changes go with these.' : undefined}
        icon={<Icon name={isOut ? 'redo' : 'undo'} size={14} />}
        onClick={() => void step()}
        className="text-ink-2 data-disabled:bg-transparent"
      >
        {isOut ? 'Redo' : 'Undo'}
      </Button>
    </>
  );
}
