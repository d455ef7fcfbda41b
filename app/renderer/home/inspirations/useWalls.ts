import type { Inspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { useMemo } from 'react';
import { inFolder, useSaved } from '../../inspirations/savedStore.ts';
import { useLibrary } from '../feed/momentsStore.ts';
import { factsOfSaved } from '../feed/narrow/ideaFacts.ts';
import { askForColours, useColoursOf } from '../feed/narrow/posterColours.ts';
import { useNarrowedFeed, useWallView } from '../feed/narrow/useWallView.ts';
import { useFeed } from '../feed/useFeed.ts';
import { useInspirationsView } from './inspirationsView.ts';
import { usePendingSaves } from './pendingSaves.ts';

/** Both walls as one filter leaves them, and which of them is shown. */
export function useWalls() {
  const filter = useInspirationsView();
  const hasLibrary = useLibrary(({ isThere }) => isThere);
  const isListed = useLibrary(({ moments, templates }) => moments.length + templates.length > 0);
  const tab = hasLibrary ? filter.tab : 'saved';
  const { folders, inspirations, state } = useSaved();
  // One that was deleted, or renamed in another window, is open no more.
  const isThere = !filter.folder || state.at !== 'ready' || folders.includes(filter.folder);
  const folder = tab === 'saved' && isThere ? filter.folder : null;
  const library = useNarrowedFeed(useFeed().items, filter);
  const saved = useSavedView(inspirations, folder);
  const hasPending = usePendingSaves(({ arrived, saves }) => arrived.length + saves.length > 0);
  const shown = tab === 'library' ? library : saved;
  const isRead = tab === 'library' ? isListed : state.at === 'ready' && !hasPending;
  return {
    hasLibrary,
    tab,
    folder,
    library,
    saved,
    shown,
    /** The filter hides all that there is. */
    isHidden: isRead && shown.view.count === 0,
    /** Nothing was ever saved: there is nothing to search or to sort. */
    isEmpty: tab === 'saved' && state.at === 'ready' && inspirations.length === 0 && !hasPending,
  };
}

function useSavedView(inspirations: readonly Inspiration[], folder: string | null) {
  const filter = useInspirationsView();
  const inside = useMemo(() => inFolder(inspirations, folder), [folder, inspirations]);
  const colours = useColoursOf(useMemo(() => inside.flatMap(({ poster }) => poster || []), [inside]));
  const facts = useMemo(() => inside.map((one) => factsOfSaved(one, { colours })), [colours, inside]);
  return {
    view: useWallView(facts, filter),
    readLooks: askForColours,
  };
}
