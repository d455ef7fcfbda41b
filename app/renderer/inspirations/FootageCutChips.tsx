/*
 * Shows a chip for each part that has ideas, with its count and a New badge until the chip is
 * first clicked. The news already seen is kept in localStorage and mirrored in state, so the badge
 * goes at once and stays away after a reload.
 */
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Count } from '@vantora/kit/marks/Count.tsx';
import { useState } from 'react';
import { footageCuts } from './footageCuts.data.ts';

const place = 'vna-seen';

function readSeen(): string[] {
  const seen: unknown = JSON.parse(localStorage.getItem(place) ?? '[]');
  // A stored value that is no list counts as nothing seen.
  return Array.isArray(seen) ? seen : [];
}

interface FootageCutChipsProps {
  /** How many ideas there are for each; those without any are left out. */
  parts: readonly { id: string; count: number }[];
  chosen: string | undefined;
  onChoose: (cut: string) => void;
}

export function FootageCutChips({ chosen, onChoose, parts }: FootageCutChipsProps) {
  const [seen, setSeen] = useState(readSeen);
  return (
    <div role="group" aria-label="A-roll Cuts part" className="flex flex-wrap gap-1">
      {parts
        .filter(({ count }) => count > 0)
        .map(({ count, id: cut }) => {
          // A part without an entry is labelled by its id and has no news.
          const { label = cut, news } = footageCuts[cut] ?? {};
          // The news itself is remembered, not the part's id, so a part that is given other news
          // is marked again.
          const isNew = news !== undefined && !seen.includes(news);
          return (
            <button
              key={cut}
              type="button"
              aria-pressed={cut === chosen}
              onClick={() => {
                if (isNew) {
                  localStorage.setItem(place, JSON.stringify([...seen, news]));
                  setSeen([...seen, news]);
                }
                onChoose(cut);
              }}
              className="inline-flex h-tool items-center gap-1.5 rounded-control px-[9px] text-tool font-strong whitespace-nowrap text-ink-2 transition-colors hover:bg-hover hover:text-ink aria-pressed:bg-chosen aria-pressed:text-ink"
            >
              {label}
              <Count>{count}</Count>
              {isNew && <Badge tone="live">New</Badge>}
            </button>
          );
        })}
    </div>
  );
}
