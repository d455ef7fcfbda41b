/*
 * Offers the feed's ideas by kind and part, and writes the chosen one into the project's draft.
 * The feed's items are grouped into sections, the wanted choice is checked against them, and what
 * remains of it decides which cards are shown. A card and the preview both end in `use`, while a
 * cut goes straight to `add`; either way a token joins the draft's words and the composer gets the
 * focus. The scroller is held as state, since the columns and the button for scrolling on can work
 * only once it exists.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { FilterChips } from '@vantora/kit/pieces/FilterChips.tsx';
import type { PromptReference } from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { useIdeaPreview } from '../../composer/ideas/useIdeaPreview.tsx';
import { withTokens, writePillToken } from '../../composer/references/promptReference.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { FeedCard, feedCell } from '../../home/feed/cards/FeedCard.tsx';
import { FeedColumns } from '../../home/feed/columns/FeedColumns.tsx';
import { ideaOf, itemKey, type FeedItem } from '../../home/feed/feedItem.ts';
import { everything, feedSections, itemsOf, type FeedPick } from '../../home/feed/feedSections.ts';
import { readLibrary, useLibrary } from '../../home/feed/momentsStore.ts';
import { FootageCutChips } from '../../inspirations/FootageCutChips.tsx';
import { promptMomentOf } from '../../inspirations/promptMomentOf.ts';
import { noteTaken } from '../../home/feed/taste.ts';
import { useFeed } from '../../home/feed/useFeed.ts';

/** Ideas for this film: they go into the request that the person writes. */
export function IdeaShelf({ project }: { project: Folder }) {
  const { items } = useFeed();
  const state = useLibrary((library) => library.state);
  const sections = useMemo(() => feedSections(items), [items]);
  // What was asked for, kept even while its section is missing. The pick that counts is derived
  // from it on each render, so the choice holds again if the section comes back.
  const [wanted, setPick] = useState<FeedPick>(everything);
  // The library may have changed since: what is gone cannot be chosen.
  const section = sections.find(({ id }) => id === wanted.kind);
  // A part that is gone leaves the section chosen as a whole; a section that is gone leads back to
  // everything.
  const part = section?.parts.find(({ id }) => id === wanted.part);
  const pick: FeedPick = section ? { kind: section.id, part: part?.id } : everything;
  // Depends on the two fields and not on `pick`, which can be a new object on each render and
  // would defeat the memo.
  const shown = useMemo(() => itemsOf(items, { kind: pick.kind, part: pick.part }), [items, pick.kind, pick.part]);
  // State rather than a ref: a changed key below makes a new element, and the render that follows
  // hands it to the columns and to `useMoreBelow`.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const hasMore = useMoreBelow(scroller);

  const add = useCallback(
    (reference: PromptReference) => {
      draftOf(project).setState(({ words }) => ({ words: withTokens(words, [writePillToken(reference)]) }));
      focusComposer();
    },
    [project],
  );
  // Taking a moment is noted for taste before it is added; a template or a cut is not noted here.
  const use = useCallback(
    ({ moment, template }: FeedItem) => {
      if (moment) noteTaken(moment.id);
      add(moment ? { t: 'moment', ...promptMomentOf(moment) } : { t: 'template', ...template });
    },
    [add],
  );
  const { layer, open } = useIdeaPreview(
    useMemo(() => shown.map(ideaOf), [shown]),
    {
      label: 'Use in chat',
      // The idea is traced back to its item by key, so `ideaOf` has to give the same key as
      // `itemKey`.
      actionOf: ({ key }) => ({ run: () => use(shown.find((item) => itemKey(item) === key)!) }),
    },
  );
  const card = useCallback(
    (item: FeedItem) => <FeedCard item={item} onAdd={use} onCut={add} onOpen={open} />,
    [add, open, use],
  );
  // Pressing the chosen part again clears it and leaves the kind as it was.
  const choosePart = (id: string) => setPick({ ...wanted, part: id === wanted.part ? undefined : id });
  // The narrowest choice gives the heading its name: the part, else the section, and nothing when
  // all ideas are shown.
  const named = part ?? (section && section.id !== everything.kind ? section : undefined);

  return (
    <div data-inspirations className="flex min-h-0 flex-1 flex-col">
      <div className="flex-none px-2.5 pt-0.5 pb-1.5">
        {named && <h2 className="truncate pb-1 text-tool font-strong">Ideas for “{named.title}”</h2>}
        <FilterChips
          label="Kind of video"
          chips={sections}
          chosen={pick.kind}
          onChoose={(kind) => setPick({ kind, part: undefined })}
        />
        {section?.id === 'a-roll' && <FootageCutChips parts={section.parts} chosen={pick.part} onChoose={choosePart} />}
        {section && section.id !== 'a-roll' && section.parts.length > 0 && (
          <FilterChips
            label={`${section.title} part`}
            chips={section.parts}
            chosen={pick.part ?? ''}
            onChoose={choosePart}
          />
        )}
      </div>
      {state.at === 'failed' && (
        <p role="alert" className="flex-none px-2.5 pb-2 text-tool text-failed">
          {state.sentence} <TextButton onClick={() => void readLibrary()}>Try again</TextButton>
        </p>
      )}
      {/* Another choice begins at its top. */}
      <div
        key={`${pick.kind} ${pick.part} ${shown.length > 0}`}
        ref={setScroller}
        data-near-scroll
        className="min-h-0 flex-1 overflow-y-auto pr-3 pb-2 pl-2.5 [overflow-anchor:none]"
      >
        {shown.length === 0 && state.at === 'ready' && (
          <div data-inspirations-empty>
            <EmptyPlace
              title={named ? 'No ideas for this part yet.' : 'No ideas to show yet.'}
              className="mt-1"
              actions={
                named && (
                  <Button kind="line" size="tool" onClick={() => setPick(everything)}>
                    Show all ideas
                  </Button>
                )
              }
            />
          </div>
        )}
        {scroller && (
          <FeedColumns items={shown} scroller={scroller} cellOf={feedCell}>
            {card}
          </FeedColumns>
        )}
      </div>
      {hasMore && (
        <div className="grid h-10 flex-none place-items-center">
          <IconButton label="Scroll on" hint={false} onClick={({ detail }) => scrollOneRow(scroller!, detail === 0)}>
            <Icon name="chevronDown" />
          </IconButton>
        </div>
      )}
      {layer}
    </div>
  );
}

/** Whether a list goes on below what is seen of it. */
function useMoreBelow(scroller: HTMLElement | null): boolean {
  const [hasMore, setMore] = useState(false);
  useEffect(() => {
    if (!scroller) return undefined;
    // One pixel of slack, as scroll positions may be fractions while the heights are rounded. At
    // 400 + 600 of 1001 the list counts as ended.
    const look = () => setMore(scroller.scrollTop + scroller.clientHeight < scroller.scrollHeight - 1);
    const sizes = new ResizeObserver(look);
    // The scroller's own box stays the same when its content grows, so its children are watched
    // too. Observing also brings a first call, which sets the answer without any scrolling.
    for (const element of [scroller, ...scroller.children]) sizes.observe(element);
    scroller.addEventListener('scroll', look, { passive: true });
    return () => {
      sizes.disconnect();
      scroller.removeEventListener('scroll', look);
    };
  }, [scroller]);
  return hasMore;
}

/** `byKey`: at the end there is nothing more to press, so the last card has the focus. */
function scrollOneRow(scroller: HTMLElement, byKey: boolean) {
  const card = scroller.querySelector('[data-feed-cell]');
  // A card's height and 12 px more, so a card of 200 moves the list by 212. With no card drawn it
  // is four fifths of the visible height.
  const row = card ? card.getBoundingClientRect().height + 12 : scroller.clientHeight * 0.8;
  // Worked out before scrolling, since an instant scroll changes `scrollTop` at once. At 300 with
  // a row of 212 and 500 visible, 1012 reaches the end of a list 1010 high.
  const isLast = scroller.scrollTop + row + scroller.clientHeight >= scroller.scrollHeight - 1;
  scroller.scrollBy({ top: row, behavior: reducedMotion() ? 'instant' : 'smooth' });
  // Waits for the scroll to end, when the last cards are in place. The button leaves the page at
  // the end of the list, and the focus would be lost with it.
  if (byKey && isLast)
    scroller.addEventListener(
      'scrollend',
      () =>
        [...scroller.querySelectorAll<HTMLElement>('[data-clip-card] button')].at(-1)?.focus({ preventScroll: true }),
      { once: true },
    );
}
