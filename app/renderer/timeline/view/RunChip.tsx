import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import { RunClock } from '../../runs/RunClock.tsx';
import { useRuns } from '../../runs/runList.ts';
import { useFilmState } from '../../studio/FilmContext.ts';

const elsewhere = { own: 'An agent is editing', outside: 'Another app is editing', gone: 'The folder is gone' };

/** Who holds the timeline, with what, and for how long: said before a clip refuses to move. */
export function RunChip() {
  const { refused, lockReason, runWaiting } = useFilmState((state) => state.locks);
  const job = useRuns(({ runs }) => [...runs.values()].find(isAtWork));
  if (refused === null) return null;
  const isRun = lockReason === 'own' && job !== undefined;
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
