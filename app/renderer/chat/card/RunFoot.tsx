/*
 * Closes a run with its credits, its check and the actions that fit its state. RunFoot derives a
 * few flags from the job and hands the allowed buttons to RunUndo as children, so that they stand
 * in one group with Undo. Some actions need isOpen, since they carry on from the end of the chat.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { continueRun, resend } from '../../composer/send/resend.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { creditsOf } from '../model/credits.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { sendFromCard } from '../sendFromCard.ts';
import { usePress } from '../usePress.ts';
import { CheckLine, needsAttention } from './CheckLine.tsx';
import { CreditsLine } from './CreditsLine.tsx';
import { RunUndo } from './RunUndo.tsx';

/** What the run has used, and the ways back and on. `isOpen`: nothing has come after it. */
export function RunFoot({ isOpen, job }: { job: AgentJob; isOpen: boolean }) {
  const { failure, message, moment, steersCarriedBy, undoEntryId, video } = job;
  const { onSeek } = useChatPlace();
  // Yields a plain boolean, so the foot renders again only when the answer flips, not at each edit
  // of the timeline. One audio element is enough to make it false, and so is a timeline that is
  // not ready.
  const isSilent = useStudio(
    ({ elements, timelineReady }) =>
      isOpen && video === true && timelineReady && !elements.some(({ src = '' }) => kindOf(src) === 'audio'),
  );
  const { press } = usePress();
  const state = jobState(job);
  const isStopped = state === 'stopped';
  // An undoEntryId counts here even if the run was only partly undone. Such a run loses "Show" and
  // "Add music", and gets "Run again" if it is open.
  const isUndone = state === 'done' && undoEntryId !== undefined;
  const stands = state === 'done' && !isUndone;
  // Returns a handler and sends nothing yet. The new request takes over the job's fields, but with
  // its target cleared.
  const ask = (words: string) => () => press(() => sendFromCard({ ...job, target: null }, words));
  const action = (icon: IconName, label: string, onClick: () => void) => (
    <Button size="tool" icon={<Icon name={icon} size={13} />} onClick={onClick} className="px-2! text-ink-2">
      {label}
    </Button>
  );
  // A stopped run shows message if its steers were carried on, else the words of its failure;
  // where the chosen one is missing it says "Stopped." The check line is left out when it needs
  // attention or the run has an undo entry. If the only child of the strip is empty, as RunUndo's
  // wrapper can be, the strip hides.
  return (
    <>
      <CreditsLine job={job} part="receipt" />
      <div
        data-reply-strip
        data-stopped={isStopped || undefined}
        className="-mx-2 flex flex-wrap items-center justify-end gap-x-0.5 has-[>:only-child:empty]:hidden [&_button]:-outline-offset-2!"
      >
        {isStopped && (
          <span className="mr-auto pl-2 text-tool text-ink-3">
            {(steersCarriedBy ? message : failure?.message) ?? 'Stopped.'}
          </span>
        )}
        {job.check && !undoEntryId && !needsAttention(job) && (
          <div className={`mr-auto pl-2 ${creditsOf(job) ? 'w-full pb-1' : ''}`}>
            <CheckLine job={job} canFix={false} />
          </div>
        )}
        <CreditsLine job={job} part="line" />
        <RunUndo job={job}>
          {stands && moment !== undefined && action('eye', 'Show', () => onSeek(moment))}
          {stands && isSilent && action('wave', 'Add music', ask('Add music that fits this video.'))}
          {isOpen && (isStopped || isUndone) && action('rerun', 'Run again', () => void resend(job))}
          {isOpen && isStopped && action('play', 'Continue', () => void continueRun(job))}
        </RunUndo>
      </div>
    </>
  );
}
