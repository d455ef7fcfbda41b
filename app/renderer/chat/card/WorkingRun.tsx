import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useMemo } from 'react';
import { takeBack } from '../../composer/draft/takeBack.ts';
import { runFeed } from '../model/runFeed.ts';
import { ReplyText } from '../reply/ReplyText.tsx';
import { AnsweredQuestions } from './AnsweredQuestions.tsx';
import { RunClock } from './RunClock.tsx';
import { RunFeedList } from './RunFeedList.tsx';

/** What the agent does, as it happens; its last words stand below the thread, where its answer will be. */
export function WorkingRun({ job }: { job: AgentJob }) {
  const { activity, asked, log, notice, question, queuePlace, ranAt, startedAt } = job;
  const { closing, items, thought } = useMemo(() => runFeed({ log, startedAt }), [log, startedAt]);
  const state = jobState(job);
  if (state === 'waiting') return <p className="text-tool text-waiting">Begins only when you let it</p>;
  if (state === 'queued' && queuePlace) return <Queued job={job} />;
  const last = items.at(-1);
  const isStepNow = !closing && last?.kind === 'step' && last.state === 'now';
  return (
    <div className="flex flex-col gap-2">
      {notice && <p className="text-tool text-ink-3">{notice}</p>}
      <RunFeedList
        items={items}
        now={
          !isStepNow &&
          !question && (
            <RunStep state="now" time={<RunClock since={ranAt ?? startedAt} />}>
              {closing ? 'Answering' : thought || activity || (state === 'queued' ? 'Sending' : 'Thinking')}
            </RunStep>
          )
        }
      />
      {closing && <ReplyText text={closing} />}
      <AnsweredQuestions asked={asked} />
      {question && <p className="text-tool text-waiting">Waits for your answer</p>}
    </div>
  );
}

function Queued({ job }: { job: AgentJob }) {
  const { id, queuePlace = 1 } = job;
  return (
    <p role="status" className="flex items-center gap-3 text-tool text-ink-3">
      <span className="flex-1">{queuePlace === 1 ? 'Next, when the agent is done' : `${queuePlace} in line`}</span>
      <TextButton onClick={() => void desktop.agent.promote(id)}>Send now</TextButton>
      <TextButton onClick={() => void takeBack(job)}>Take back</TextButton>
    </p>
  );
}
