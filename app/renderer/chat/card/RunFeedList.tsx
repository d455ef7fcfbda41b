/*
 * Lays out the items of a run in their given order, each by its kind: steps and changes as pieces
 * of the thread, the rest as plain list entries. The optional now comes last, after what is
 * already logged.
 */
import { RunStep } from '@vantora/kit/pieces/RunStep.tsx';
import { RunThread } from '@vantora/kit/pieces/RunThread.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { ReactNode } from 'react';
import type { FeedItem } from '../model/runFeed.ts';
import { ReplyText } from '../reply/ReplyText.tsx';
import { splitFollowUps } from '../reply/replyTokens.ts';
import { SteerBubbles } from '../sent/SteerBubbles.tsx';
import { FeedStep } from './FeedStep.tsx';

interface RunFeedListProps {
  job: AgentJob;
  items: readonly FeedItem[];
  /** What goes on now, where no step of the log says it. */
  now?: ReactNode;
}

/** The way a run went, on one thread. */
export function RunFeedList({ items, job, now }: RunFeedListProps) {
  return (
    <RunThread>
      {items.map((item) => {
        // Live is said of the whole job, so a finished step of a running job gets true as well.
        if (item.kind === 'step') return <FeedStep key={item.key} step={item} isLive={isLive(job)} />;
        // The tooltip lists one path per line; with no paths the joined text is empty and the
        // item's own text steps in.
        if (item.kind === 'change') {
          return (
            <RunStep key={item.key} state="done">
              <span title={item.paths.join('\n') || item.text}>{item.text}</span>
            </RunStep>
          );
        }
        // Steers, words and notes share this entry. A steer shows only the bubble at its own
        // place, and words lose the follow-ups that splitFollowUps parts from the answer.
        return (
          <li key={item.key} className={item.kind === 'note' ? 'py-1 text-tool text-ink-3' : 'py-[2.5px] text-ink-2'}>
            {item.kind === 'steer' && <SteerBubbles job={job} only={(place) => place === item.place} />}
            {item.kind === 'words' && <ReplyText text={splitFollowUps(item.text).answer} />}
            {item.kind === 'note' && item.text}
          </li>
        );
      })}
      {now}
    </RunThread>
  );
}
