import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { Fragment } from 'react';
import { ReplyFiles } from '../reply/ReplyFiles.tsx';
import { ReplyText } from '../reply/ReplyText.tsx';
import { AnsweredQuestions } from '../sent/AnsweredQuestions.tsx';

/** What the agent has shown on the way, and between that what the person has answered. */
export function AgentMessages({ job: { asked = [], messages = [] } }: { job: AgentJob }) {
  const answersAfter = (count: number) => (
    <AnsweredQuestions asked={asked.filter(({ after }) => Math.min(after, messages.length) === count)} />
  );
  return (
    <>
      {answersAfter(0)}
      {messages.map(({ text, attachments = [] }, place) => (
        <Fragment key={place}>
          <div data-agent-message className="flex flex-col gap-2 pb-1">
            {text && <ReplyText text={text} />}
            {attachments.length > 0 && (
              <div data-agent-message-files>
                <ReplyFiles files={attachments.map(({ name, path }) => ({ path, label: name }))} />
              </div>
            )}
          </div>
          {answersAfter(place + 1)}
        </Fragment>
      ))}
    </>
  );
}
