/*
 * Draws the part of a job's steers that lies between a lower bound worked out from the other runs
 * and an upper bound worked out from the job itself, with a status note under those not yet
 * delivered.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { steersShownBefore, steersShownUntil } from '../model/cardList.ts';
import { useRuns } from '../../runs/runList.ts';
import { bubbleLook } from './bubbleLook.ts';
import { SentWords } from './SentWords.tsx';

/** What the person added while the agent worked. `only`: by their place among the job's. */
export function SteerBubbles({ job, only }: { job: AgentJob; only?: (place: number) => boolean }) {
  const { steers = [], steersDelivered = 0 } = job;
  const from = useRuns(({ runs }) => steersShownBefore(job, runs.values()));
  return steers.slice(0, steersShownUntil(job)).map((words, place) => {
    // Skipping inside the map keeps `place` the index in the whole list, which `only`, the key and
    // `steersDelivered` count by. With `from` 1 and two delivered, 0 is skipped, 1 is read, 2 is
    // not.
    if (place < from || only?.(place) === false) return null;
    const isRead = place < steersDelivered;
    return (
      <div key={place} data-steer={isRead ? 'read' : 'waiting'} className="flex flex-col items-end py-1 text-ink">
        <div className={bubbleLook}>
          <SentWords text={words} />
        </div>
        {!isRead && (
          <p
            role="status"
            data-steer-state={isLive(job) ? 'waiting' : 'unread'}
            className="pt-0.5 pr-1 text-micro text-ink-3"
          >
            {isLive(job) ? 'Not read yet' : 'Not read'}
          </p>
        )}
      </div>
    );
  });
}
