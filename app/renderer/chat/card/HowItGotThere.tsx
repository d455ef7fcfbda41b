import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { tookWords } from '../model/durationWords.ts';
import type { FeedItem } from '../model/runFeed.ts';
import { RunFeedList } from './RunFeedList.tsx';

interface HowItGotThereProps {
  items: readonly FeedItem[];
  /** Milliseconds of a run that did not come to its end. */
  took?: number | undefined;
}

export function HowItGotThere({ items, took }: HowItGotThereProps) {
  const [open, setOpen] = useState(false);
  const head = useRef<HTMLButtonElement>(null);
  const time = took === undefined ? '' : tookWords(took);

  /** The head lands where the person has pressed. */
  function closeFromEnd(pressed: HTMLElement) {
    const { top } = pressed.getBoundingClientRect();
    flushSync(() => setOpen(false));
    const list = head.current!.closest('[data-chat-list]');
    list?.scrollBy(0, head.current!.getBoundingClientRect().top - top);
    head.current!.focus({ preventScroll: true });
  }

  return (
    <div data-how-it-got-there>
      <button
        ref={head}
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex h-[26px] items-center gap-1 text-ink-3 transition-colors hover:text-ink"
      >
        {time ? `Worked for ${time}` : 'How it got there'}
        <Icon name={open ? 'chevronDown' : 'chevronRight'} size={12} />
      </button>
      {open && (
        <>
          <RunFeedList items={items} />
          <button
            type="button"
            data-close-steps
            onClick={({ currentTarget }) => closeFromEnd(currentTarget)}
            className="h-[26px] pl-5 text-tool text-ink-3 transition-colors hover:text-ink"
          >
            Hide steps
          </button>
        </>
      )}
    </div>
  );
}
