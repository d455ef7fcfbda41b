/*
 * Shows the clips that a launch video can move like in a dialog, and writes the request for the
 * one that is pressed. Whether the dialog is open is kept in the useLaunchList store, so that code
 * elsewhere can open it without passing anything down. The clips come from the library by way of
 * motionsIn. A press closes the dialog and hands the item, as a moment or a template, to the
 * function from useLaunchWith, which rewrites the prompt.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect, useMemo, useRef, useState } from 'react';
import { ClipCard } from '../feed/cards/ClipCard.tsx';
import { ideaOf, type FeedItem } from '../feed/feedItem.ts';
import { useLibrary } from '../feed/momentsStore.ts';
import { promptMomentOf } from '../../inspirations/promptMomentOf.ts';
import { useLaunchWith } from './launchWith.ts';
import { motionsIn } from './motionsIn.ts';
import { useLaunchList } from './openProduct.ts';

const close = () => useLaunchList.setState({ isOpen: false });

/** What a launch video can move like. */
export function LaunchList() {
  const isOpen = useLaunchList((list) => list.isOpen);
  return (
    <Dialog
      open={isOpen}
      onOpenChange={(open) => useLaunchList.setState({ isOpen: open })}
      title={<span id="new-home-motion-all">Launch with Quelvane</span>}
      className="relative flex max-h-[min(720px,calc(100vh-48px))] w-[860px] flex-col"
    >
      <IconButton label="Close" onClick={close} className="absolute top-4 right-4">
        <Icon name="close" />
      </IconButton>
      <Motions />
    </Dialog>
  );
}

/** Pixels that a card needs. */
const CARD = 220;

function Motions() {
  const library = useLibrary();
  const motions = useMemo(() => motionsIn(library), [library]);
  const launchWith = useLaunchWith();
  const list = useRef<HTMLUListElement>(null);
  const [columns, setColumns] = useState(2);
  const [overflows, setOverflows] = useState(false);
  useEffect(() => {
    const box = list.current!;
    // Sizes are measured rather than left to CSS, as the count of columns and the room for a
    // scrollbar both follow from the box as laid out.
    const sizes = new ResizeObserver(() => {
      // A box that is not laid out measures 0. Leaving early keeps the last columns instead of
      // dropping to two.
      if (box.clientWidth === 0) return;
      // 700 pixels give floor(700 / 220) = 3 columns; 400 would give 1, so the minimum of 2 holds.
      setColumns(Math.max(2, Math.floor(box.clientWidth / CARD)));
      // One pixel of slack, since both heights are rounded and may differ though nothing
      // overflows.
      setOverflows(box.scrollHeight > box.clientHeight + 1);
    });
    // The cards are watched too: they can grow while the box keeps its size. Only those present
    // now are covered, hence the new run when the motions change.
    for (const element of [box, ...box.children]) sizes.observe(element);
    return () => sizes.disconnect();
  }, [motions]);

  function choose({ moment, template }: FeedItem) {
    close();
    launchWith(moment ? { t: 'moment', ...promptMomentOf(moment) } : { t: 'template', ...template });
  }
  return (
    <ul
      ref={list}
      data-overflows={overflows || undefined}
      className="mt-4 grid min-h-0 gap-3 overflow-y-auto data-overflows:-mr-2 data-overflows:pr-2"
      style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
    >
      {motions.map((item) => {
        const { clip, key, name, still } = ideaOf(item);
        return (
          <li key={key}>
            <ClipCard
              id={`launch:${key}`}
              still={item.moment?.tile ?? still}
              clip={clip || undefined}
              shape={16 / 9}
              label={`Launch with ${name}`}
              onPress={() => choose(item)}
            >
              <p aria-hidden className="mx-0.5 truncate pt-1.5 text-tool text-ink-2">
                {name}
              </p>
            </ClipCard>
          </li>
        );
      })}
    </ul>
  );
}
