import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRef, useState } from 'react';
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
            onClick={() => {
              setOpen(false);
              head.current?.focus({ preventScroll: true });
              // Where the list was long, its head is out of view by now.
              requestAnimationFrame(() => head.current?.scrollIntoView({ block: 'nearest' }));
            }}
            className="h-[26px] pl-5 text-tool text-ink-3 transition-colors hover:text-ink"
          >
            Hide steps
          </button>
        </>
      )}
    </div>
  );
}
