/*
 * Offers one button that undoes a run or redoes it, after the buttons that the parent passes in.
 * Which of the two it does is read from the job, not kept here, so it turns round only when a
 * changed job arrives. Runs that wrote at the same time are named below, and so is a refusal.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ReactNode } from 'react';
import { useHistoryOff } from '../history/historySteps.ts';
import { countOf } from '../model/fileEditWords.ts';
import { useStepPress } from '../usePress.ts';

/** Takes back all that a run changed, and brings it back. What holds now comes with the job. `children` stand before it. */
export function RunUndo({ children, job }: { job: AgentJob; children: ReactNode }) {
  // The peers do not include this run, hence the plus 1 in the label: none gives "Undo", one gives
  // "Undo both", three give "Undo all 4".
  const { historyEntryId, historyPeers: peers = [], id, partlyUndone, shipped, undoEntryId } = job;
  const { busy, refused, step } = useStepPress();
  const off = useHistoryOff();
  // Where the line is too short, the buttons go to the next one together.
  const together = 'flex max-w-full flex-wrap items-center justify-end gap-x-0.5 empty:hidden';
  // Without a history entry, or for a shipped run, there is nothing to take back here. The
  // children keep the same wrapper, which hides itself when none of them shows.
  if (!historyEntryId || shipped) return <div className={together}>{children}</div>;
  // A partly undone run does not count as out: its button still says "Undo", beside the words
  // "Partly undone". Only a full undo turns it to "Redo".
  const isOut = undoEntryId !== undefined && !partlyUndone;
  const below = 'w-full px-2 text-tool';
  return (
    <>
      <div className={together}>
        {children}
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
      </div>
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
