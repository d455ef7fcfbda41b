/*
 * Lists questions with the answers given to them as pairs of term and description, in the look of
 * the request bubble; a missing or empty list draws nothing.
 */
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { bubbleLook } from './RequestBubble.tsx';

/** What the person answered the agent, as their own words. */
export function AnsweredQuestions({ asked = [] }: { asked?: AgentJob['asked'] }) {
  if (asked.length === 0) return null;
  return (
    <dl data-answered-questions className={`${bubbleLook} flex flex-col gap-1.5 select-text`}>
      {asked.map(({ answer, label }, place) => (
        <div key={place}>
          <dt className="text-tool text-ink-3">{label}</dt>
          <dd className="break-words whitespace-pre-wrap">{answer}</dd>
        </div>
      ))}
    </dl>
  );
}
