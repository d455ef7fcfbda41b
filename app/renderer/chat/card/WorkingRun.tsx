/*
 * Draws a run that is under way, from its feed down to what it waits for. The state decides first:
 * a waiting run gets a single line, a held one or one with a place in the queue gets Waits, and
 * the rest get the feed with its cards. runFeed supplies the list of items, the closing words and
 * the current thought, and messages or answers decide where the closing words stand.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useMemo } from 'react';
import { takeBack } from '../../composer/draft/takeBack.ts';
import { runFeed } from '../model/runFeed.ts';
import { NeedCards } from '../offers/NeedCards.tsx';
import { ReplyText } from '../reply/ReplyText.tsx';
import { splitFollowUps } from '../reply/replyTokens.ts';
import { SteerBubbles } from '../sent/SteerBubbles.tsx';
import { usePress } from '../usePress.ts';
import { AgentMessages, Answers } from './AgentMessages.tsx';
import { ClosePreview } from '../../runs/ClosePreview.tsx';
import { RunClock } from '../../runs/RunClock.tsx';
import { RunFeedList } from './RunFeedList.tsx';
import { RunMediaCards } from './RunMediaCards.tsx';
import { RunNote } from './RunNote.tsx';

/** What the agent does and says, as it happens. Words that stream stand where they will stay when the next step comes. */
export function WorkingRun({ job }: { job: AgentJob }) {
  const { activity, heldBy, log, notice, question, queuePlace, ranAt, startedAt } = job;
  const feed = useMemo(() => runFeed(job), [job]);
  const { closing, thought } = feed;
  // Messages and answers stand below the thread, and what is said after them below those.
  const hasTalk = Boolean(job.messages?.length || job.asked?.length);
  // With talk, closing is drawn as its own text below the messages, so the list takes items;
  // otherwise whole is used and nothing is drawn below.
  const items = hasTalk ? feed.items : feed.whole;
  const state = jobState(job);
  // A steer that already has an item in the list, matched by place, is left out here, so the feed
  // does not show it twice.
  const unplaced = (
    <SteerBubbles job={job} only={(place) => !items.some((item) => item.kind === 'steer' && item.place === place)} />
  );
  if (state === 'waiting') return <p className="text-tool text-waiting">Begins only when you let it</p>;
  // A queued run without a queuePlace passes on to the feed, where its line reads 'Sending' unless
  // there is something better to say.
  if (heldBy || (state === 'queued' && queuePlace)) {
    return (
      <div className="flex flex-col gap-1.5">
        {unplaced}
        <Waits job={job} />
      </div>
    );
  }
  // The live line with the clock is added only when the list has no current step of its own and no
  // question is open.
  const isStepNow = items.some((item) => item.kind === 'step' && item.state === 'now');
  return (
    <div className="flex flex-col gap-1.5">
      <RunNote text={notice} />
      <RunFeedList
        job={job}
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
      <RunMediaCards log={log} />
      <NeedCards job={job} isReminded={false} />
      <Answers job={job} after={0} />
      <AgentMessages job={job} />
      {closing && hasTalk && <ReplyText text={splitFollowUps(closing).answer} />}
      {question && <p className="text-tool text-waiting">Waits for your answer</p>}
      {unplaced}
    </div>
  );
}

/**
 * A held run names its holder and gets no Send now; a run in the queue can be promoted. Take back
 * depends on the state alone, so it can stand beside either.
 */
function Waits({ job }: { job: AgentJob }) {
  // The default of 1 matters only for a held run, whose words do not use it.
  const { heldBy, id, queuePlace = 1 } = job;
  const { press } = usePress();
  // Place 1 reads 'Next in line', place 3 reads '3 in line'.
  const inLine = queuePlace === 1 ? 'Next in line' : `${queuePlace} in line`;
  return (
    <p role="status" className="flex flex-wrap items-center gap-x-3 gap-y-1 text-tool text-ink-3 *:not-first:flex-none">
      <span className={heldBy ? 'basis-full' : 'flex-1'}>
        {heldBy ? `Waits until ${heldBy.name} lets go of this project` : inLine}
      </span>
      {heldBy?.closable && <ClosePreview jobId={id} />}
      {!heldBy && <TextButton onClick={() => press(() => desktop.agent.promote(id))}>Send now</TextButton>}
      {jobState(job) === 'queued' && <TextButton onClick={() => void takeBack(job)}>Take back</TextButton>}
    </p>
  );
}
