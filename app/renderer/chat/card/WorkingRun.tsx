import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useMemo } from 'react';
import { takeBack } from '../../composer/draft/takeBack.ts';
import { runFeed } from '../model/runFeed.ts';
import { ReplyText } from '../reply/ReplyText.tsx';
import { AnsweredQuestions } from './AnsweredQuestions.tsx';
import { QuestionCard } from './QuestionCard.tsx';
import { RunClock } from './RunClock.tsx';
import { RunFeedList } from './RunFeedList.tsx';

/** What the agent does, as it happens; its last words stand below the thread, where its answer will be. */
export function WorkingRun({ job }: { job: AgentJob }) {
  const { activity, asked, from, log, notice, question, queuePlace, ranAt, startedAt } = job;
  const { closing, items, thought } = useMemo(() => runFeed({ log, startedAt }), [log, startedAt]);
  const state = jobState(job);
  if (state === 'waiting') return <OutsideRequest job={job} from={from ?? 'Another app'} />;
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
      {question && <QuestionCard key={question.id} jobId={job.id} question={question} />}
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

function OutsideRequest({ job: { id }, from }: { job: AgentJob; from: string }) {
  return (
    <p role="status" className="flex items-center gap-3 text-tool text-waiting">
      <span className="flex-1">{from} asks for this</span>
      <TextButton onClick={() => void desktop.agent.promote(id)}>Let it run</TextButton>
      <TextButton onClick={() => void desktop.agent.unqueue(id)}>Decline</TextButton>
    </p>
  );
}
