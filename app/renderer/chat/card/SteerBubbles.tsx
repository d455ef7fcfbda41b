/*
 * Draws a job's steers as bubbles in the order they were added. steersDelivered splits the list by
 * position, so read ones must come first.
 */
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { bubbleLook } from './RequestBubble.tsx';
import { SentWords } from './SentWords.tsx';

/** What the person added while the agent worked. */
export function SteerBubbles({ job }: { job: AgentJob }) {
  const { steers = [], steersDelivered = 0 } = job;
  // With two steers and steersDelivered 1, place 0 is read and place 1 waits.
  return steers.map((words, place) => (
    <div key={place} data-steer={place < steersDelivered ? 'read' : 'waiting'}>
      <div className={bubbleLook}>
        <SentWords text={words} />
      </div>
      {isLive(job) && place >= steersDelivered && (
        <p role="status" data-steer-state="waiting" className="pt-0.5 pr-1 text-right text-micro text-ink-3">
          Not read yet
        </p>
      )}
    </div>
  ));
}
