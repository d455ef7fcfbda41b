import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/jobs/jobState.ts';
import { memo } from 'react';
import { editRequest } from '../../composer/draft/editRequest.ts';
import { useRuns } from '../runs/runList.ts';
import { AgentMessages } from './AgentMessages.tsx';
import { EndedRun } from './EndedRun.tsx';
import { RequestBubble } from './RequestBubble.tsx';
import { SteerBubbles } from './SteerBubbles.tsx';
import { WorkingRun } from './WorkingRun.tsx';

/** A request and what came of it. */
export const RunCard = memo(function RunCard({ runKey, isLast }: { runKey: string; isLast: boolean }) {
  const job = useRuns(({ runs }) => runs.get(runKey));
  if (!job) return null;
  const live = isLive(job);
  return (
    <article data-run-id={job.id} data-state={jobState(job)} className="flex flex-col gap-3.5 text-read">
      {!job.continues && <RequestBubble job={job} onEdit={canEdit(job) ? () => editRequest(job) : undefined} />}
      <AgentMessages messages={job.messages} />
      {live ? (
        <>
          <WorkingRun job={job} />
          <SteerBubbles job={job} />
        </>
      ) : (
        <>
          <SteerBubbles job={job} />
          <EndedRun job={job} isLast={isLast} />
        </>
      )}
    </article>
  );
});

/** The page's own record has no job yet that could be replaced. */
const canEdit = ({ clientId, from, id, kind, shipped }: AgentJob) =>
  kind === 'run' && !from && !shipped && id !== clientId;
