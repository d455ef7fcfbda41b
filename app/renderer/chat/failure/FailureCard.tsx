import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { CommandLine } from '../../composer/connect/CommandLine.tsx';
import { resend } from '../../composer/send/resend.ts';
import { ApproveLine } from '../card/ApproveLine.tsx';
import { failureCopy } from '../model/failureCopy.ts';
import { AgentUpdateCard } from './AgentUpdateCard.tsx';
import { FailureButtons } from './FailureButtons.tsx';
import { FailureFrame } from './FailureFrame.tsx';
import { useRetryAfterSignIn } from './retryAfterSignIn.ts';
import { UsageLimitCard } from './UsageLimitCard.tsx';

interface FailureCardProps {
  job: AgentJob;
  failure: RunFailure;
  /** It was sent again, or something came after it: only the sentence is left. */
  settled: boolean;
}

/** Why a run ended badly, in a sentence, with the way out. */
export function FailureCard({ job, failure, settled }: FailureCardProps) {
  const engines = useAgentChoice((choice) => choice.engines);
  const row = engines.find(({ id }) => id === failure.engine);
  const copy = failureCopy(failure, engines, job.heldUntil);
  const { actions, command, sentence } = copy;
  useRetryAfterSignIn(job, !settled);
  if (copy.tooOld) return <AgentUpdateCard {...{ actions, failure, job, row, settled }} />;
  // A message that will go again by itself can be called off, whatever came after it.
  if (settled && job.heldUntil === undefined)
    return <FailureFrame data-failure={failure.kind} mark="over" line={sentence} />;
  if (copy.limit) return <UsageLimitCard job={job} row={row} copy={copy} />;
  return (
    <FailureFrame data-failure={failure.kind} line={sentence} buttons={<FailureButtons job={job} actions={actions} />}>
      {failure.kind === 'needs-access' && failure.command ? (
        <ApproveLine command={failure.command} onApprove={() => void resend(job, job.engine, { approves: job.id })} />
      ) : (
        command && <CommandLine command={command} />
      )}
    </FailureFrame>
  );
}
