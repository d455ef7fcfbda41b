import { RunThread } from '@vantora/kit/pieces/RunThread.tsx';
import type { ReactNode } from 'react';
import type { FeedItem } from '../model/runFeed.ts';
import { ReplyText } from '../reply/ReplyText.tsx';
import { FeedStep } from './FeedStep.tsx';

interface RunFeedListProps {
  items: readonly FeedItem[];
  /** What goes on now, where no step of the log says it. */
  now?: ReactNode;
}

/** The way a run went, on one thread. */
export function RunFeedList({ items, now }: RunFeedListProps) {
  return (
    <RunThread>
      {items.map((item) =>
        item.kind === 'step' ? (
          <FeedStep key={item.key} step={item} />
        ) : (
          <li key={item.key} className="py-1 text-ink-2">
            <ReplyText text={item.text} />
          </li>
        ),
      )}
      {now}
    </RunThread>
  );
}
