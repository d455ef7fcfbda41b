/*
 * Popover on the pin of an ended request, with its text and buttons to run it again or clear it.
 * Both take the job out of `awaited` in the prompt store; a rerun then enters the new job there,
 * so the wait passes on to it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { ReactElement } from 'react';
import { resendAs } from '../../composer/send/resend.ts';
import { awaitAnswer, putAnswerAway } from '../prompt/stagePrompt.ts';

/** What was asked of a thing of the picture, once the agent is done with it: asked once more, or off the picture. */
export function EndedRun({ job, pin }: { job: AgentJob; pin: ReactElement }) {
  // A job with an `undoEntryId` does not count as done here, so it can be run again unless it is
  // shipped.
  const isDone = jobState(job) === 'done' && job.undoEntryId === undefined;
  const clear = () => putAnswerAway(job.id);
  return (
    <Popover trigger={pin} side="top" aria-label="Request" className="w-64 p-2!">
      <p data-request-pin-card data-private className="line-clamp-4 px-1 text-tool">
        {job.ask || job.instruction}
      </p>
      <div className="flex justify-end gap-1 pt-2">
        {!isDone && !job.shipped && (
          <Button
            size="tool"
            icon={<Icon name="rerun" size={13} />}
            onClick={() => {
              // The old id goes at once, the new one comes when `resendAs` resolves. If that gives
              // undefined, nothing is awaited in its place.
              clear();
              void resendAs(job).then((id) => id !== undefined && awaitAnswer(id));
            }}
          >
            Run again
          </Button>
        )}
        <Button size="tool" onClick={clear}>
          Clear
        </Button>
      </div>
    </Popover>
  );
}
