import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useMemo } from 'react';
import { resend } from '../../composer/send/resend.ts';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { creditsOf } from '../model/credits.ts';
import { runChanges } from '../model/runChanges.ts';
import { runFeed } from '../model/runFeed.ts';
import { ReplyText } from '../reply/ReplyText.tsx';
import { useRuns } from '../runs/runList.ts';
import { AnsweredQuestions } from './AnsweredQuestions.tsx';
import { ChangeList } from './ChangeList.tsx';
import { CheckLine } from './CheckLine.tsx';
import { CreditsLine } from './CreditsLine.tsx';
import { FailureCard } from './FailureCard.tsx';
import { HowItGotThere } from './HowItGotThere.tsx';
import { ReferenceChange } from './ReferenceChange.tsx';
import { RunUndo } from './RunUndo.tsx';

/** First what has changed, then the way there folded away, then what the agent says. */
export function EndedRun({ job, isLast }: { job: AgentJob; isLast: boolean }) {
  const { accessNote, asked, closingNote, endedAt, failure, id, message, notice, startedAt } = job;
  const feed = useMemo(() => runFeed(job), [job]);
  const changes = useMemo(() => runChanges(job), [job]);
  const wasRetried = useRuns(({ runs }) => [...runs.values()].some(({ retryOf }) => retryOf === (job.resend ?? id)));
  const state = jobState(job);
  const answer = state === 'done' ? message || feed.closing : feed.closing;
  const took = (endedAt ?? startedAt) - (job.ranAt ?? startedAt);
  return (
    <div className="flex flex-col gap-1.5">
      {notice && <p className="text-tool text-ink-3">{notice}</p>}
      <ChangeList job={job} changes={changes} />
      {feed.items.length > 0 && <HowItGotThere items={feed.items} took={state === 'done' ? undefined : took} />}
      {job.referenceChanges?.map((change) => (
        <ReferenceChange key={change.dir} jobId={id} change={change} />
      ))}
      <AnsweredQuestions asked={asked} />
      {answer && <ReplyText text={answer} />}
      {[accessNote, closingNote].map(
        (note) =>
          note && (
            <p key={note} className="text-tool text-ink-3">
              {note}
            </p>
          ),
      )}
      <CheckLine job={job} />
      {state === 'failed' && failure && <FailureCard job={job} failure={failure} settled={wasRetried || !isLast} />}
      <RunFoot job={job} canRepeat={isLast && !wasRetried} />
    </div>
  );
}

/** What the run has used, and the ways back and on. */
function RunFoot({ job, canRepeat }: { job: AgentJob; canRepeat: boolean }) {
  const isStopped = jobState(job) === 'stopped';
  if (!isStopped && !job.historyEntryId && creditsOf(job) === undefined) return null;
  return (
    <div className="-mx-2 flex min-h-tool flex-wrap items-center gap-0.5">
      {isStopped && <span className="pl-2 text-tool text-ink-3">{job.failure?.message ?? 'Stopped.'}</span>}
      <CreditsLine job={job} />
      <span className="flex-1" />
      {isStopped && canRepeat && (
        <>
          <Button
            size="tool"
            icon={<Icon name="rerun" size={13} />}
            onClick={() => void resend(job)}
            className="text-ink-2"
          >
            Run again
          </Button>
          {job.sessionId && (
            <Button
              size="tool"
              icon={<Icon name="play" size={12} />}
              onClick={() => void sendOrTell({ project: job.projectPath, words: 'Continue where you stopped.' })}
              className="text-ink-2"
            >
              Continue
            </Button>
          )}
        </>
      )}
      <RunUndo job={job} />
    </div>
  );
}
