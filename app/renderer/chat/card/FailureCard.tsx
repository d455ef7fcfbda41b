/*
 * Explains a failed run and offers the ways out of it. failureCopy turns the failure and the known
 * engines into a title, a sentence, perhaps a command, and a list of actions; each action becomes
 * a button, and run carries it out. Most of them end in sending the job again, some after a step
 * that has to succeed first.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { resend, switchEngine } from '../../composer/send/resend.ts';
import { updateAndResend } from '../../composer/agents/updateAgent.ts';
import { CommandLine } from '../../composer/connect/CommandLine.tsx';
import { connectAgent } from '../../composer/connect/connectAgent.ts';
import { failureCopy, type FailureAction } from '../model/failureCopy.ts';
import { startChat } from '../runs/chats.ts';
import { ApproveLine } from './ApproveLine.tsx';

interface FailureCardProps {
  job: AgentJob;
  failure: RunFailure;
  /** It was sent again, or something came after it: only the sentence is left. */
  settled: boolean;
}

/** Why a run ended badly, in a sentence, with the way out. */
export function FailureCard({ job, failure, settled }: FailureCardProps) {
  // Handed to failureCopy, so the words and actions can depend on which engines there are.
  const engines = useAgentChoice((choice) => choice.engines);
  const { actions, command, sentence, title } = failureCopy(failure, engines);
  // At most one command is shown. A command that one engine was refused can be approved here,
  // which sends the job again with its id under approves; in other cases the command from
  // failureCopy is shown. Once settled, both go, and the buttons with them.
  return (
    <div role="group" aria-label={title ?? 'What went wrong'} data-failure={failure.kind} className="flex gap-2">
      <Icon name="warn" size={15} className="mt-[3px] flex-none text-failed" />
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        {title && <h3 className="font-strong">{title}</h3>}
        <p className="break-words select-text">{sentence}</p>
        {!settled && failure.kind === 'needs-access' && failure.command && job.engine === 'agy' ? (
          <ApproveLine command={failure.command} onApprove={() => void resend(job, job.engine, { approves: job.id })} />
        ) : (
          command && !settled && <CommandLine command={command} />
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
                {actionWords(action)}
              </Button>
            ))}
          </div>
        )}
      </div>
    </div>
  );
}

function actionWords(action: FailureAction): string {
  // Switch and connect need more than their kind for a label, so they are dealt with before the
  // lookup.
  if (action.kind === 'switch') return `Use ${action.label}`;
  if (action.kind === 'connect') return action.step === 'install' ? 'Install it' : 'Sign in';
  // Holds the four kinds that are left; a new kind of action needs an entry here and a case in
  // run.
  return { retry: 'Try again', newChat: 'New chat', fullAccess: 'Use Full access', update: 'Update' }[action.kind];
}

async function run(action: FailureAction, job: AgentJob): Promise<void> {
  const { engine, projectPath: project } = job;
  switch (action.kind) {
    case 'connect':
      // Sends again only if connecting reports success. Otherwise the job is left as it is.
      if (await connectAgent({ project, agent: engine, step: action.step })) await resend(job);
      return undefined;
    case 'update':
      return updateAndResend(job);
    case 'retry':
      return resend(job);
    case 'switch':
      return switchEngine(job, action.to);
    case 'newChat':
      return startChat(job.projectPath);
    case 'fullAccess':
      // Waits until the access is set, so the run does not start before it. If that fails, nothing
      // is sent.
      await desktop.agent.setAccess('full');
      return resend(job);
  }
}
