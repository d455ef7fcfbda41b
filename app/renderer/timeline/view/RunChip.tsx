import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useCallback, useEffect, useState } from 'react';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { shortName } from '../../composer/agents/shortName.ts';
import { tookWords } from '../../runs/durationWords.ts';
import { RunClock } from '../../runs/RunClock.tsx';
import { useRuns } from '../../runs/runList.ts';
import { useFilmState } from '../../studio/FilmContext.ts';

const elsewhere = { own: 'An agent is editing', outside: 'Another app is editing', gone: 'The folder is gone' };

/** Who holds the timeline, with what, and for how long: said before a clip refuses to move. */
export function RunChip() {
  const { refused, lockReason, runWaiting } = useFilmState((state) => state.locks);
  const job = useRuns(({ runs }) => [...runs.values()].find(isAtWork));
  const isRun = refused !== null && lockReason === 'own' && job !== undefined;
  const [holder, setHolder] = useState<string>();
  const forget = useCallback(() => setHolder(undefined), []);
  if (isRun && job.id !== holder) setHolder(job.id);
  const ended = useRuns(({ runs }) => [...runs.values()].find(({ id }) => id === holder));
  const engine = useAgentChoice(({ engines }) => engines.find(({ id }) => id === job?.engine)?.label);
  if (refused === null) return ended && !isLive(ended) && <RunDoneChip job={ended} onGone={forget} />;
  const agent = isRun && engine ? shortName(engine) : undefined;
  const words = isRun
    ? job.question
      ? 'Waits for your answer'
      : job.activity || elsewhere.own
    : elsewhere[lockReason];
  return (
    <span
      data-lock={lockReason}
      data-run-chip="working"
      title={refused}
      className="mx-2 flex h-6 min-w-0 items-center gap-2 rounded-control bg-hover px-2.5 text-ink-2"
    >
      {lockReason === 'gone' ? <Icon name="lock" size={13} /> : <LiveDiamond beats={!runWaiting} />}
      {agent && <b className="flex-none font-strong text-ink">{agent}</b>}
      <span className="truncate">{words}</span>
      {isRun && !job.question && (
        <span className="figures flex-none text-ink-3">
          <RunClock since={job.ranAt ?? job.startedAt} />
        </span>
      )}
      {lockReason !== 'gone' && (
        <span className="flex flex-none items-center gap-1.5 border-l border-line pl-2.5 text-ink-3 @max-[700px]:hidden">
          <Icon name="lock" size={13} /> Locked
        </span>
      )}
    </span>
  );
}

/** Milliseconds that the end of a run is told here. */
const TOLD = 4_000;

const ends: Partial<Record<ReturnType<typeof jobState>, string>> = { failed: 'Did not finish', stopped: 'Stopped' };

function RunDoneChip({ job, onGone }: { job: AgentJob; onGone: () => void }) {
  useEffect(() => {
    const timer = setTimeout(onGone, TOLD);
    return () => clearTimeout(timer);
  }, [onGone]);
  const { endedAt, ranAt, startedAt } = job;
  const took = endedAt === undefined ? '' : tookWords(endedAt - (ranAt ?? startedAt));
  const words = ends[jobState(job)] ?? (took ? `Done in ${took}` : 'Done');
  return (
    <span
      role="status"
      data-run-chip="done"
      title={words}
      className="order-1 mx-2 flex h-6 flex-none items-center gap-1.5 px-2.5 text-ink-2"
    >
      <Icon name={jobState(job) === 'done' ? 'check' : 'close'} size={13} />
      <span className="@max-[700px]:sr-only">{words}</span>
    </span>
  );
}
