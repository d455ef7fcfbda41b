/*
 * Lays the library's items out in columns of cards and holds the large preview that a card opens.
 * Cards and preview are built from the same items, and the preview finds its item again by key
 * when it is added. Pressing a section on a card writes a new filter into the shared view.
 */
import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useCallback, useMemo } from 'react';
import { useIdeaPreview } from '../../composer/ideas/useIdeaPreview.tsx';
import { FeedCard, libraryCell } from '../feed/cards/FeedCard.tsx';
import { FeedColumns } from '../feed/columns/FeedColumns.tsx';
import { ideaOf, itemKey, type FeedItem } from '../feed/feedItem.ts';
import { useLibrary } from '../feed/momentsStore.ts';
import { newMoments } from '../feed/order/feedForMode.ts';
import { useInspirationsView } from './inspirationsView.ts';

interface LibraryWallProps {
  items: readonly FeedItem[];
  /** Tells one choice of the filter from the next. */
  name: string | undefined;
  scroller: HTMLElement;
  onAdd: (item: FeedItem) => void;
  onCut: (cut: ReferenceOf<'film'>) => void;
}

/** All ideas of the library; those that are dragged onto a folder are saved there. */
export function LibraryWall({ items, name, onAdd, onCut, scroller }: LibraryWallProps) {
  const { moments } = useLibrary();
  // The set compares by identity, so a card counts as new when its item holds the very moment
  // object from the store, not a copy of it.
  const fresh = useMemo(() => new Set(newMoments(moments)), [moments]);
  const { layer, open } = useIdeaPreview(
    useMemo(() => items.map(ideaOf), [items]),
    { actionOf: ({ key }) => ({ run: () => onAdd(items.find((item) => itemKey(item) === key)!) }) },
  );
  // Memoized so that the columns get the same function until one of its inputs changes.
  const card = useCallback(
    (item: FeedItem) => (
      <FeedCard
        item={item}
        from="library"
        isNew={item.moment && fresh.has(item.moment)}
        onAdd={onAdd}
        onCut={onCut}
        onOpen={open}
        onSection={(section) =>
          useInspirationsView.setState({ picks: { kind: ['Templates'], part: [section] }, query: '' })
        }
      />
    ),
    [fresh, onAdd, onCut, open],
  );
  // The key mounts the columns anew when the filter's name changes. A place is passed just for the
  // unfiltered wall, where name is undefined.
  return (
    <>
      <FeedColumns
        key={name ?? 'everything'}
        items={items}
        cellOf={libraryCell}
        scroller={scroller}
        {...(name === undefined && { place: 'wall' as const })}
      >
        {card}
      </FeedColumns>
      {layer}
    </>
  );
}
