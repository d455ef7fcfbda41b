import { Button } from '@vantora/kit/controls/Button.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useMemo } from 'react';
import { neighbour } from '../../composer/neighbours.ts';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { FailureCard } from '../failure/FailureCard.tsx';
import { runFeed } from '../model/runFeed.ts';
import { MotionMovesCard } from '../motion/MotionMovesCard.tsx';
import { ChatOfferRecord } from '../offers/ChatOffer.tsx';
import { ProjectPlanRecord } from '../offers/ProjectPlan.tsx';
import { KeepPluginOffer, PluginOfferStep } from '../plugins/KeepPluginOffer.tsx';
import { KeptPluginChip } from '../plugins/KeptPluginChip.tsx';
import { ReplyText } from '../reply/ReplyText.tsx';
import { splitFollowUps } from '../reply/replyTokens.ts';
import { useRuns } from '../runs/runList.ts';
import { MomentRows } from '../sent/SentThings.tsx';
import { SteerBubbles } from '../sent/SteerBubbles.tsx';
import { AgentMessages } from './AgentMessages.tsx';
import { ChangeList } from './ChangeList.tsx';
import { CheckLine } from './CheckLine.tsx';
import { HowItGotThere } from './HowItGotThere.tsx';
import { ReferenceChange } from './ReferenceChange.tsx';
import { RunFoot } from './RunFoot.tsx';
import { AccessNote, RunNote } from './RunNote.tsx';

/** First what has changed, then the way there folded away, then what the agent says. `isNew`: it was seen at work. */
export function EndedRun({ isLast, isNew, job }: { job: AgentJob; isLast: boolean; isNew: boolean }) {
  const {
    accessNote,
    chatOffer,
    closingNote,
    failure,
    id,
    message,
    motion,
    notice,
    picks = [],
    plan,
    plugin,
    projectPath,
    shipped,
  } = job;
  // The person's own words are never folded away with the steps.
  const feed = useMemo(() => runFeed({ log: job.log, startedAt: job.startedAt }), [job]);
  const wasRetried = useRuns(
    ({ runs }) => isLast && [...runs.values()].some(({ retryOf }) => retryOf === (job.resend ?? id)),
  );
  const isOpen = isLast && !wasRetried && !shipped;
  const isDone = jobState(job) === 'done';
  const { answer, followUps } = splitFollowUps(isDone ? message || feed.closing : feed.closing);
  const moments = picks.length > 0 ? (neighbour('ideas')?.moments() ?? []) : [];
  return (
    <div className="flex flex-col gap-1.5">
      <SteerBubbles job={job} />
      <RunNote text={notice} />
      <div
        className={`empty:hidden ${isNew ? 'vna-answer-enter transition-opacity duration-(--time-move) starting:opacity-0' : ''}`}
      >
        <ChangeList job={job} />
        {feed.items.length > 0 && <HowItGotThere job={job} items={feed.items} />}
      </div>
      {job.referenceChanges?.map((change) => (
        <ReferenceChange key={change.dir} jobId={id} change={change} />
      ))}
      <AgentMessages job={job} />
      {answer && answer !== failure?.message && <ReplyText text={answer} />}
      <MomentRows
        rows={picks.flatMap(({ id: picked, took }) =>
          moments.filter((one) => one.id === picked).map((moment) => ({ moment, took })),
        )}
      />
      {isDone && motion && !shipped && <MotionMovesCard job={job} card={motion} isLast={isLast} />}
      {plan && (plan.started || !isOpen) && <ProjectPlanRecord plan={plan} />}
      {chatOffer && (chatOffer.opened || !isOpen) && <ChatOfferRecord job={job} offer={chatOffer} />}
      {isDone && plugin && <KeptPluginChip id={plugin} project={projectPath} />}
      {accessNote && <AccessNote text={accessNote} offers={isOpen && job.access !== 'full'} />}
      <RunNote text={closingNote} />
      <CheckLine job={job} canFix={isOpen && !job.undoEntryId} />
      {isDone && isOpen && followUps.length > 0 && (
        <div data-follow-ups className="flex flex-wrap gap-1.5">
          {followUps.map((words) => (
            <Button
              key={words}
              kind="line"
              size="tool"
              title={words}
              className="max-w-full"
              onClick={() => void sendOrTell({ project: projectPath, words })}
            >
              <span className="truncate">{words}</span>
            </Button>
          ))}
        </div>
      )}
      {jobState(job) === 'failed' && failure && <FailureCard job={job} failure={failure} settled={!isOpen} />}
      <PluginOfferStep job={job} />
      <RunFoot job={job} isOpen={isOpen} />
      <KeepPluginOffer job={job} isLast={isLast} />
    </div>
  );
}
