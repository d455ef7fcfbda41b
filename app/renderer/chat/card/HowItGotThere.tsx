/*
 * Shows how a run came to its result: a fold button and, while its line is open, the list of steps
 * with a second button at their end. Whether it is open is kept in the card's RunContext, not
 * here. The head opens and closes through unfold; the button at the end goes through closeFromEnd,
 * which also corrects the scroll position and the focus.
 */
import { FoldButton } from '@vantora/kit/controls/FoldButton.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { unfold } from '../list/reveal.ts';
import { tookWords } from '../../runs/durationWords.ts';
import type { FeedItem } from '../model/runFeed.ts';
import { HOW_IT_GOT_THERE, useRunLineOpen } from './RunContext.ts';
import { RunFeedList } from './RunFeedList.tsx';

export function HowItGotThere({ items, job }: { job: AgentJob; items: readonly FeedItem[] }) {
  const { listId, open, toggle } = useRunLineOpen(HOW_IT_GOT_THERE);
  const head = useRef<HTMLButtonElement>(null);
  const { asleepMs = 0, endedAt = 0, ranAt = job.startedAt } = job;
  // Sleep does not count: ran at 10000, ended at 70000, asleep for 20000 gives 40000 ms. A done
  // job gets no time, so its head reads "How it got there".
  const time = jobState(job) === 'done' ? '' : tookWords(endedAt - ranAt - asleepMs);

  /** The head lands where the person has pressed. */
  function closeFromEnd(pressed: HTMLElement) {
    const { top } = pressed.getBoundingClientRect();
    // The steps must have left the DOM before the head is measured again; an ordinary state change
    // would still measure the old layout.
    flushSync(toggle);
    const list = head.current!.closest('[data-chat-list]');
    // Pressed at 600 with the head now at 150 scrolls by -450, which brings the head down to 600
    // if the list can scroll that far.
    list?.scrollBy(0, head.current!.getBoundingClientRect().top - top);
    // The pressed button went away with the steps, so the focus needs a new place; without
    // preventScroll the browser could move the list again.
    head.current!.focus({ preventScroll: true });
  }

  return (
    <div data-how-it-got-there>
      <FoldButton
        ref={head}
        open={open}
        aria-controls={listId}
        onClick={({ currentTarget }) => unfold(currentTarget, toggle)}
      >
        {time ? `Worked for ${time}` : 'How it got there'}
      </FoldButton>
      {open && (
        <div id={listId}>
          <RunFeedList job={job} items={items} />
          <button
            type="button"
            data-close-steps
            onClick={({ currentTarget }) => closeFromEnd(currentTarget)}
            className="ml-5 h-[26px] rounded-clip text-tool text-ink-3 transition-colors hover:text-ink"
          >
            Hide steps
          </button>
        </div>
      )}
    </div>
  );
}
