/*
 * Picks one chip for the toolbar from the film's locks and the list of runs: a run at work, a run
 * waiting for another program, a lock held by something else, or a run that has just ended. The
 * cases are tried in that order and the first that fits is drawn. RunChip remembers the id of the
 * run it saw at work, which is how it finds that run again once it has ended. RunDoneChip clears
 * that memory after a few seconds, and the chip disappears.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useCallback, useEffect, useState } from 'react';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { shortName } from '../../composer/agents/shortName.ts';
import { useNow } from '../../frame/useNow.ts';
import { ClosePreview } from '../../runs/ClosePreview.tsx';
import { clockWords, tookWords } from '../../runs/durationWords.ts';
import { useRuns } from '../../runs/runList.ts';
import { useFilmState } from '../../studio/FilmContext.ts';

/**
 * Keyed by the lock's reason. The words under own also serve a run at work that reports no
 * activity.
 */
const elsewhere = { own: 'An agent is editing', outside: 'Another app is editing', gone: 'The folder is gone' };
const frame = 'mx-2 flex h-6 min-w-0 items-center gap-2 rounded-control bg-hover px-2.5 text-ink-2';

/** Who holds the timeline, with what, and for how long: said before a clip refuses to move. */
export function RunChip() {
  const { refused, lockReason } = useFilmState((state) => state.locks);
  const job = useRuns(({ runs }) => [...runs.values()].find(isAtWork));
  const held = useRuns(({ runs }) => [...runs.values()].find(({ heldBy }) => heldBy));
  // All three are needed. A lock of the film's own with no run at work falls through to the
  // general chip at the end.
  const isRun = refused !== null && lockReason === 'own' && job !== undefined;
  const [holder, setHolder] = useState<string>();
  const forget = useCallback(() => setHolder(undefined), []);
  // State may be set while rendering only because the condition turns false right after. Without
  // the comparison with holder this would render without end.
  if (isRun && job.id !== holder) setHolder(job.id);
  const ended = useRuns(({ runs }) => [...runs.values()].find(({ id }) => id === holder));
  if (isRun) return <RunWorkingChip job={job} />;
  // A folder that is gone matters more than a waiting run, so that case is left to the last chip.
  if (held && lockReason !== 'gone') return <RunHeldChip job={held} />;
  // The lock may be released before the run counts as ended. Until isLive is false nothing is
  // shown, and the end is not told too early.
  if (refused === null) return ended && !isLive(ended) && <RunDoneChip job={ended} onGone={forget} />;
  return (
    <span data-lock={lockReason} data-run-chip="working" title={refused} className={frame}>
      {lockReason === 'gone' ? <Icon name="lock" size={13} /> : <LiveDiamond beats />}
      <span className="truncate">{elsewhere[lockReason]}</span>
      {lockReason !== 'gone' && <Locked />}
    </span>
  );
}

const Locked = () => (
  <span className="flex flex-none items-center gap-1.5 border-l border-line pl-2.5 text-ink-3 @max-[700px]:hidden">
    <Icon name="lock" size={13} /> Locked
  </span>
);

/** In a narrow toolbar only its sign is there, which says the rest. */
function RunWorkingChip({ job }: { job: AgentJob }) {
  const { activity, engine, question, ranAt, startedAt } = job;
  const isWaiting = useFilmState((state) => state.locks.runWaiting);
  const label = useAgentChoice(({ engines }) => engines.find(({ id }) => id === engine)?.label);
  const now = useNow();
  const agent = label && shortName(label);
  const words = question ? 'Waits for your answer' : activity || elsewhere.own;
  // Counted from ranAt where there is one, else from startedAt. A question leaves the time empty,
  // and an empty part is dropped from the words below.
  const time = question ? '' : clockWords(now - (ranAt ?? startedAt));
  // The title at every width, and the label of the lone sign in a narrow toolbar. With a name, an
  // activity and a time it reads "name: activity · time · Locked".
  const all = [agent ? `${agent}: ${words}` : words, time, 'Locked'].filter(Boolean).join(' · ');
  return (
    <span data-lock="own" data-run-chip="working" title={all} className={frame}>
      <span role="img" aria-label={all} tabIndex={0} className="hidden @max-[460px]:block">
        <LiveDiamond beats={!isWaiting} />
      </span>
      <span className="flex min-w-0 items-center gap-2 @max-[460px]:hidden">
        <LiveDiamond beats={!isWaiting} />
        {agent && <b className="flex-none font-strong text-ink">{agent}</b>}
        <span className="truncate">{words}</span>
        {time && <span className="figures flex-none text-ink-3">{time}</span>}
        <Locked />
      </span>
    </span>
  );
}

/** Another program has the project open, and the run begins when it lets go. */
function RunHeldChip({ job: { heldBy, id } }: { job: AgentJob }) {
  // RunChip passes only a run that it found by its heldBy, so the value is there.
  const { closable, name } = heldBy!;
  const words = `Waits for ${name} to close`;
  return (
    <span data-run-chip="held" title={words} className={frame}>
      <LiveDiamond beats={false} />
      <span className="truncate">{words}</span>
      {closable && <ClosePreview jobId={id} />}
    </span>
  );
}

/** Milliseconds that the end of a run is told here. */
const TOLD = 4_000;

/**
 * A state that is not listed gets the words for a run that is done, with its length if that is
 * known.
 */
const ends: Partial<Record<ReturnType<typeof jobState>, string>> = { failed: 'Did not finish', stopped: 'Stopped' };

function RunDoneChip({ job, onGone }: { job: AgentJob; onGone: () => void }) {
  // The cleanup stops the timer when another chip takes this place, so that a late call cannot
  // forget a newer run. onGone has to stay the same function between renders, which useCallback in
  // RunChip sees to; a new one each time would start the wait again.
  useEffect(() => {
    const timer = setTimeout(onGone, TOLD);
    return () => clearTimeout(timer);
  }, [onGone]);
  const { endedAt, ranAt, startedAt } = job;
  // Without an endedAt there is no length to tell, and the chip says only "Done".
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
