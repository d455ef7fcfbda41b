import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { resend } from '../../composer/send/resend.ts';
import { retryAfterSignIn, stopWaitingForSignIn } from '../../composer/send/retryAfterSignIn.ts';
import { copyText } from '../../frame/copyText.ts';
import { failureCopy, type FailureAction } from '../model/failureCopy.ts';
import { startChat } from '../runs/chats.ts';

interface FailureCardProps {
  job: AgentJob;
  failure: RunFailure;
  /** It was sent again, or something came after it: only the sentence is left. */
  settled: boolean;
}

/** Why a run ended badly, in a sentence, with the way out. */
export function FailureCard({ job, failure, settled }: FailureCardProps) {
  const engines = useAgentChoice((choice) => choice.engines);
  const { actions, command, sentence, title } = failureCopy(failure, engines);
  return (
    <div role="group" aria-label={title ?? 'What went wrong'} data-failure={failure.kind} className="flex gap-2">
      <Icon name="warn" size={15} className="mt-[3px] flex-none text-failed" />
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        {title && <h3 className="font-strong">{title}</h3>}
        <p className="break-words select-text">{sentence}</p>
        {command && !settled && (
          <p className="flex items-center gap-1 rounded-control bg-sunk pl-2.5 font-mono text-tool">
            <span className="min-w-0 flex-1 truncate select-text">{command}</span>
            <IconButton
              size="control"
              label="Copy"
              onClick={() => {
                void copyText(command);
                if (failure.signIn) retryAfterSignIn(job);
              }}
            >
              <Icon name="copy" size={14} />
            </IconButton>
          </p>
        )}
        {!settled && (
          <div className="flex flex-wrap gap-1.5">
            {actions.map((action) => (
              <Button
                key={action.kind}
                kind="line"
                size="tool"
                onClick={() => void run(action, job)}
                icon={action.kind === 'retry' && <Icon name="rerun" size={13} />}
              >
                {action.kind === 'switch' ? `Use ${action.label}` : labels[action.kind]}
              </Button>
            ))}
          </div>
        )}
      </div>
    </div>
  );
}

const labels = { retry: 'Try again', newChat: 'New chat', fullAccess: 'Use Full access' };

async function run(action: FailureAction, job: AgentJob): Promise<void> {
  stopWaitingForSignIn();
  switch (action.kind) {
    case 'retry':
      return resend(job);
    case 'switch':
      return resend(job, action.to);
    case 'newChat':
      return startChat(job.projectPath);
    case 'fullAccess':
      await desktop.agent.setAccess('full');
      return resend(job);
  }
}
