/*
 * Shows the catalogue of ready-made pieces as a searchable grid with a chip for each kind.
 * `useBlockCatalog` supplies the whole list, the filtered list and the filter setters, while
 * `usePieces` supplies adding, use in the chat and the piece being looked at. Each tile gets its
 * state from here and reports back through these functions. Until the list is ready a waiting or
 * failed state takes the place of the grid.
 */
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import type { BlockCategory } from '@vantora/studio-contracts/blockCategories.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useFilmState } from '../../../studio/FilmContext.ts';
import { useStudio } from '../../../studio/store/studioStore.ts';
import { ListWait } from '../ListWait.tsx';
import { SearchedShelf } from '../SearchedShelf.tsx';
import { shelfGrid } from '../shelfGrid.ts';
import { useAskedItem } from '../useAskedItem.ts';
import { PieceTile } from './PieceTile.tsx';
import { useBlockCatalog } from './useBlockCatalog.ts';
import { usePieces } from './usePieces.ts';

/**
 * Typed as a full record, so a new category does not compile until it has a title here.
 */
const names: Record<BlockCategory, string> = {
  scenes: 'Scenes',
  captions: 'Captions',
  'code-animation': 'Code',
  transitions: 'Transitions',
  social: 'Names',
  data: 'Data',
  vfx: 'Light',
  'text-effects': 'Text',
  effects: 'Effects',
};

/** Ready-made pieces for the film. Pointing at one shows it where the film was, and a press adds it. */
export function CatalogueShelf({ project }: { project: Folder }) {
  // `pieces` serves the counts and the placeholder, `shown` is what the grid draws.
  const { categories, category, load, pieces, retry, search, setCategory, setSearch, shown } = useBlockCatalog();
  const { add, inChat, look, lookedAt, useInChat } = usePieces(project);
  // Null lets blocks be added; a string is the reason that the tiles give for refusing.
  const refused = useFilmState(({ locks }) => locks.refused);
  const mounted = useStudio(({ elements }) => elements);
  const asked = useAskedItem();
  const [followed, setFollowed] = useState(asked);
  // When another piece is asked for, the search and the kind are cleared, so that neither hides
  // its tile. This happens during the render, and storing `asked` first makes the test false the
  // next time, which ends the repetition. At the first render the two are equal and nothing is
  // cleared.
  if (followed !== asked) {
    setFollowed(asked);
    setSearch('');
    setCategory(null);
  }
  const roving = useRoving<HTMLUListElement>('grid');
  // Only the first file of a piece is compared with the sources of the mounted elements; anything
  // but an array counts as not in the video.
  const isInVideo = (files: unknown) =>
    Array.isArray(files) && mounted.some(({ compositionSrc }) => compositionSrc === files[0]);

  return (
    <SearchedShelf
      at={load.at}
      search={{
        label: 'Search the catalogue',
        placeholder: pieces.length > 0 ? `Search ${pieces.length} pieces` : 'Search the catalogue',
        words: search,
        onSearch: setSearch,
      }}
      kinds={{
        label: 'Kinds of pieces',
        chips: [
          { id: 'all', title: 'All', count: pieces.length },
          ...categories.map(({ count, id }) => ({ id, title: names[id], count })),
        ],
        chosen: category ?? 'all',
        // The look ends first, because the tile under it may not be in the list of the new kind.
        // The chip 'all' stands for no category, which is null in the state.
        onChoose(id) {
          look(null, 'pointer');
          setCategory(id === 'all' ? null : id);
        },
      }}
    >
      {load.at !== 'ready' ? (
        <ListWait at={load.at} title="The catalogue did not load" tile="aspect-video" onRetry={retry}>
          {load.at === 'failed' && load.why}
        </ListWait>
      ) : shown.length === 0 ? (
        <EmptyPlace title="No match" className="mt-1">
          {search.trim() ? `No piece matches “${search}”.` : 'The catalogue lists none right now.'}
        </EmptyPlace>
      ) : (
        <ul
          {...roving}
          // A tile that changes under a resting pointer leaves it, too, and comes again.
          onPointerLeave={({ movementX, movementY }) => (movementX || movementY) && look(null, 'pointer')}
          className={shelfGrid}
        >
          {shown.map((piece) => (
            <li key={piece.name} data-shelf-item={piece.name} className="min-w-0 text-micro text-ink-2">
              <PieceTile
                piece={piece}
                isInVideo={isInVideo(piece.files)}
                isInChat={inChat.includes(piece.name)}
                isLookedAt={lookedAt === piece.name}
                isAsked={asked === piece.name}
                refused={refused}
                onLook={look}
                onAdd={add}
                onUseInChat={useInChat}
              />
            </li>
          ))}
        </ul>
      )}
    </SearchedShelf>
  );
}
