/*
 * Draws one run from the store: the request, then the work going on or the ended run. The card
 * owns the set of open lines and shares it through RunContext, so the pieces inside find the same
 * lines open when WorkingRun gives way to EndedRun.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { memo, useMemo, useRef, useState } from 'react';
import { editRequest } from '../../composer/draft/editRequest.ts';
import { useWorkingHold } from '../list/useWorkingHold.ts';
import { useRuns } from '../../runs/runList.ts';
import { RequestBubble } from '../sent/RequestBubble.tsx';
import { EndedRun } from './EndedRun.tsx';
import { HOW_IT_GOT_THERE, RunContext, toggleLine } from './RunContext.ts';
import { WorkingRun } from './WorkingRun.tsx';

/** A request and what came of it. */
export const RunCard = memo(function RunCard({ runKey, isLast }: { runKey: string; isLast: boolean }) {
  const job = useRuns(({ runs }) => runs.get(runKey));
  const live = job !== undefined && isLive(job);
  // Takes the value of the first render and never changes: true if the run was live when this card
  // mounted. EndedRun gets it as isNew.
  const [sawWork] = useState(live);
  const [openLines, setOpenLines] = useState<ReadonlySet<string>>(new Set());
  const engine = job?.engine ?? '';
  // Kept the same between renders, so readers of the context render again only for a new engine or
  // set of lines. From an empty set, opening "a" gives "a" and "how".
  const shared = useMemo(
    () => ({ engine, openLines, toggle: (line: string) => setOpenLines((open) => toggleLine(open, line)) }),
    [engine, openLines],
  );
  const card = useRef<HTMLElement>(null);
  // Adds the line instead of toggling it, since a toggle would close one that is already open.
  useWorkingHold(card, live, () => setOpenLines((open) => new Set([...open, HOW_IT_GOT_THERE])));
  // Stands after the hooks, which must run in the same order at each render, also when the run is
  // gone from the store.
  if (!job) return null;
  // Reads the store at the press, so the edit starts from the job as it is then.
  const edit = () => editRequest(useRuns.getState().runs.get(runKey)!);
  return (
    <article
      ref={card}
      data-run-id={job.id}
      data-state={jobState(job)}
      aria-busy={live}
      className="flex flex-col gap-3.5 text-read"
    >
      <RunContext value={shared}>
        {/* What the app tells an agent is nobody's request. */}
        {!job.continues && !job.trigger && job.shownOn !== 'card' && (
          <RequestBubble job={job} onEdit={canEdit(job) ? edit : undefined} />
        )}
        {live ? <WorkingRun job={job} /> : <EndedRun job={job} isLast={isLast} isNew={sawWork} />}
      </RunContext>
    </article>
  );
});

/** The page's own record has no job yet that could be replaced. */
const canEdit = ({ clientId, from, id, kind, shipped }: AgentJob) =>
  kind === 'run' && !from && !shipped && id !== clientId;
