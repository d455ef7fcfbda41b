/*
 * Loads the block catalogue and narrows it by category and search for a component. `known` and
 * `loading` belong to the module and outlive the component, so once a load has succeeded, a later
 * mount starts at 'ready' without asking again. The hook's effect loads only while its state is
 * 'loading', which is why a retry need only set that state.
 */
import { blockCategories, sortByCategory, type BlockCategory } from '@vantora/studio-contracts/blockCategories.ts';
import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import { useEffect, useState } from 'react';
import { failureSentence, noteError } from '../../../frame/reports.ts';

export type Piece = CatalogItem & { category: BlockCategory };

const FAILED = 'Failed to load catalog';

let known: Piece[] | undefined;
let loading: Promise<Piece[]> | undefined;

/** One load for all who ask. One that fails is forgotten, so that the next call tries again. */
function loadBlockCatalog(): Promise<Piece[]> {
  loading ??= desktop.catalog.list().then(
    (items) => (known = sortByCategory(items)),
    (failure: unknown) => {
      loading = undefined;
      noteError(failure, 'catalogue');
      // Thrown again so that those who wait land in their failure branch; otherwise the promise
      // would resolve with undefined as its pieces.
      throw failure;
    },
  );
  return loading;
}

/** Notes a picture that was made meanwhile, for the next time the catalogue is shown. */
export function keepStill(name: string, still: string): void {
  // Changes the shared piece in place, so this alone renders nothing anew. Before the first load
  // has succeeded, the picture is dropped.
  const piece = known?.find((one) => one.name === name);
  if (piece) piece.still = still;
}

type Load = { at: 'loading' } | { at: 'ready'; pieces: Piece[] } | { at: 'failed'; why: string };

export function useBlockCatalog() {
  const [load, setLoad] = useState<Load>(known ? { at: 'ready', pieces: known } : { at: 'loading' });
  const [search, setSearch] = useState('');
  const [category, setCategory] = useState<BlockCategory | null>(null);
  const isLoading = load.at === 'loading';
  useEffect(() => {
    if (!isLoading) return undefined;
    let isGone = false;
    loadBlockCatalog().then(
      (pieces) => isGone || setLoad({ at: 'ready', pieces }),
      (failure: unknown) => isGone || setLoad({ at: 'failed', why: failureSentence(failure, FAILED) }),
    );
    return () => {
      isGone = true;
    };
  }, [isLoading]);

  const pieces = load.at === 'ready' ? load.pieces : [];
  const wanted = search.trim().toLowerCase();
  // An empty search finds every piece, since every string includes ''.
  const isFound = ({ category: own, description = '', tags, title }: Piece) =>
    [title, description, own, ...tags].some((words) => words.toLowerCase().includes(wanted));
  // The counts disregard search and chosen category, so the categories on offer stay put while
  // someone types.
  return {
    load,
    retry: () => setLoad({ at: 'loading' }),
    search,
    setSearch,
    category,
    setCategory,
    categories: blockCategories
      .map((id) => ({ id, count: pieces.filter((piece) => piece.category === id).length }))
      .filter(({ count }) => count > 0),
    pieces,
    shown: pieces.filter((piece) => (category === null || piece.category === category) && isFound(piece)),
  };
}
