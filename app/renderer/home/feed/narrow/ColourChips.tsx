/*
 * Offers colours to narrow by, in two stages. Until the pictures have been asked for there is only
 * a button, which starts the reading for the posters of `all`; after that, chips count the colours
 * found among `items`. The choice itself lives in the feed filter's store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FilterChips } from '@vantora/kit/pieces/FilterChips.tsx';
import { useMemo } from 'react';
import { posterOf, type FeedItem } from '../feedItem.ts';
import { useFeedFilter } from './feedFilter.ts';
import { posterColours, type PosterColour } from './posterColours.data.ts';
import { readPosterColours, usePosterColours } from './posterColours.ts';

/** Pictures are looked at only for whoever wants to choose by colour. `items`: those of `all` that can be chosen now. */
export function ColourChips({ all, items }: Record<'all' | 'items', readonly FeedItem[]>) {
  const chosen = useFeedFilter(({ colour }) => colour);
  const { asked, found } = usePosterColours();
  const chips = useMemo(() => {
    const own = items.map((item) => found.get(posterOf(item) ?? ''));
    return Object.entries(posterColours)
      .map(([id, { swatch, title }]) => {
        // An idea whose picture has no colour in `found` counts for no chip. Chips can therefore
        // appear and their counts change when `found` is replaced.
        const count = own.filter((one) => one === id).length;
        return { id: id as PosterColour, title, swatch, count };
      })
      .filter(({ count }) => count > 0);
  }, [found, items]);
  // Has to stay below the hooks, which must run in the same order whether or not the colours were
  // asked for.
  if (!asked) {
    return (
      <Button
        kind="plain"
        size="tool"
        icon={<Icon name="palette" size={14} />}
        onClick={() => readPosterColours(all.flatMap((item) => posterOf(item) ?? []))}
      >
        Colours
      </Button>
    );
  }
  return (
    <FilterChips<PosterColour | ''>
      label="Colour"
      chips={chips}
      chosen={chosen ?? ''}
      onChoose={(id) => useFeedFilter.setState({ colour: id === chosen || id === '' ? undefined : id })}
    />
  );
}
