/*
 * Lays out a run that is over, from the changes it made to the buttons at its foot. The feed is
 * worked out once from the job's log and split into the way there and the closing words, and the
 * closing words again into the answer and its follow-ups. Two values then steer much of the rest:
 * isDone, for what only a finished run may show, and isOpen, for what can still be acted on. The
 * parts get the job itself and draw from it what they need.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useMemo } from 'react';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { chatHost } from '../../frame/hosts/hosts.ts';
import { FailureCard } from '../failure/FailureCard.tsx';
import { listFiles } from '../model/callWords.ts';
import { runFeed } from '../model/runFeed.ts';
import { MotionMovesCard } from '../motion/MotionMovesCard.tsx';
import { NeedCards } from '../offers/NeedCards.tsx';
import { ChatOfferRecord } from '../offers/ChatOffer.tsx';
import { ProjectPlanRecord } from '../offers/ProjectPlan.tsx';
import { KeepPluginOffer } from '../plugins/KeepPluginOffer.tsx';
import { PluginOfferStep } from '../plugins/PluginOfferStep.tsx';
import { ReplyText } from '../reply/ReplyText.tsx';
import { splitFollowUps } from '../reply/replyTokens.ts';
import { useRuns } from '../../runs/runList.ts';
import { SteerBubbles } from '../sent/SteerBubbles.tsx';
import { AgentMessages, Answers, RunPages } from './AgentMessages.tsx';
import { ChangeList } from './ChangeList.tsx';
import { CheckLine, needsAttention } from './CheckLine.tsx';
import { HowItGotThere } from './HowItGotThere.tsx';
import { ReferenceChange } from './ReferenceChange.tsx';
import { RunFoot } from './RunFoot.tsx';
import { AccessNote, RunNote } from './RunNote.tsx';
import { TakenRows } from './TakenRows.tsx';

/** After a first film, where the agent suggests nothing itself. */
const firstFollowUps = ['Make it shorter', 'Make a tall version'];

/** First what has changed, then the way there folded away, then what the agent says. `isNew`: it was seen at work. */
export function EndedRun({ isLast, isNew, job }: { job: AgentJob; isLast: boolean; isNew: boolean }) {
  // Picks may be absent from the job, and the empty list lets its length be read below.
  const { accessNote, chatOffer, closingNote, failure, id, message, motion, notice, picks = [], plan } = job;
  const { projectPath, shipped } = job;
  // The person's own words are never folded away with the steps.
  const feed = useMemo(() => runFeed({ log: job.log, startedAt: job.startedAt }), [job]);
  // Looks for a run that names this one in retryOf, by the job's resend value if it has one, else
  // by its id. Only the last run is asked about, as isOpen is false for the others anyway.
  const wasRetried = useRuns(
    ({ runs }) => isLast && [...runs.values()].some(({ retryOf }) => retryOf === (job.resend ?? id)),
  );
  // Open means that nothing has come after the run: it is the last one, was not tried again and is
  // not shipped. Follow-ups need it, and it unlocks the check's fix button and the failure's
  // actions.
  const isOpen = isLast && !wasRetried && !shipped;
  const isDone = jobState(job) === 'done';
  // A finished run speaks through its message, or through the closing words of the feed if that is
  // empty. Any other run uses the feed alone, so its message is not taken for an answer.
  const { answer, followUps: suggested } = splitFollowUps(isDone ? message || feed.closing : feed.closing);
  // The stock suggestions step in only where the agent gave none, the job has a video and the run
  // was not undone. A single suggestion of the agent's own is enough to keep them out.
  const followUps = suggested.length === 0 && job.video && !job.undoEntryId ? firstFollowUps : suggested;
  // Changes are taken out because ChangeList stands right above. If nothing else is left, the
  // folded part is not drawn.
  const way = feed.items.filter(({ kind }) => kind !== 'change');
  // The block around the changes hides itself when its only child is empty, which would otherwise
  // leave a gap in the column. The answer is left out when it equals the failure's message, since
  // the failure card is there to say it. A check gets its line here only when needsAttention says
  // so, and the failure card is settled as soon as the run is no longer open.
  return (
    <div className="flex flex-col gap-1.5">
      <SteerBubbles job={job} />
      <Answers job={job} after={0} />
      <RunNote text={notice} />
      <div
        className={`has-[>:only-child:empty]:hidden ${isNew ? 'vna-answer-enter transition-opacity duration-(--time-move) starting:opacity-0' : ''}`}
      >
        <ChangeList job={job} />
        {way.length > 0 && <HowItGotThere job={job} items={way} />}
      </div>
      {job.referenceChanges?.map((change) => (
        <ReferenceChange key={change.dir} jobId={id} change={change} />
      ))}
      <AgentMessages job={job} answer={answer} />
      {answer && answer !== failure?.message && <ReplyText text={answer} />}
      <RunPages job={job} answer={answer} />
      <NeedCards job={job} isReminded={isLast && !shipped} />
      {picks.length > 0 && <TakenRows picks={picks} />}
      {isDone && motion && !shipped && <MotionMovesCard job={job} card={motion} isLast={isLast} />}
      {'CombinedVersion' in chatHost && <chatHost.CombinedVersion job={job} />}
      {'LearnCard' in chatHost && <chatHost.LearnCard job={job} />}
      {plan && <ProjectPlanRecord plan={plan} />}
      {chatOffer && <ChatOfferRecord job={job} offer={chatOffer} />}
      {accessNote && <AccessNote text={accessNote} offers={isOpen && job.access !== 'full'} />}
      <RunNote text={closingNote} />
      <RunNote text={isDone ? sharedFilesWords(job) : undefined} />
      {needsAttention(job) && <CheckLine job={job} canFix={isOpen} />}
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

/** The history cannot tell two writers of one file apart. */
function sharedFilesWords({ undoEntryId, unpinned = [] }: AgentJob): string | undefined {
  // After an undo the warning about what undo takes back has no use any more.
  if (unpinned.length === 0 || undoEntryId) return undefined;
  // Names the files, since the undo does not stop at the run's own edits in them. The caller shows
  // this for finished runs only.
  return `Something else also changed ${listFiles(unpinned)} during this run. Undo takes that back too.`;
}
