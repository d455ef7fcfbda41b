import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { FilterChips } from '@vantora/kit/pieces/FilterChips.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import type { BlockCategory } from '@vantora/studio-contracts/blockCategories.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useFilmState } from '../../../studio/FilmContext.ts';
import { useStudio } from '../../../studio/store/studioStore.ts';
import { ListWait } from '../ListWait.tsx';
import { shelfGrid } from '../shelfGrid.ts';
import { useAskedItem } from '../useAskedItem.ts';
import { PieceTile } from './PieceTile.tsx';
import { useBlockCatalog } from './useBlockCatalog.ts';
import { usePieces } from './usePieces.ts';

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
  const { categories, category, load, pieces, retry, search, setCategory, setSearch, shown } = useBlockCatalog();
  const { add, inChat, look, lookedAt, useInChat } = usePieces(project);
  const refused = useFilmState(({ locks }) => locks.refused);
  const mounted = useStudio(({ elements }) => elements);
  const asked = useAskedItem();
  const [followed, setFollowed] = useState(asked);
  if (followed !== asked) {
    setFollowed(asked);
    setSearch('');
    setCategory(null);
  }
  const roving = useRoving<HTMLUListElement>('grid');
  const isInVideo = (files: unknown) =>
    Array.isArray(files) && mounted.some(({ compositionSrc }) => compositionSrc === files[0]);

  return (
    <div data-catalogue className="flex min-h-0 flex-1 flex-col" aria-busy={load.at === 'loading'}>
      <SearchField
        size="tool"
        aria-label="Search the catalogue"
        placeholder={pieces.length > 0 ? `Search ${pieces.length} pieces` : 'Search the catalogue'}
        disabled={load.at !== 'ready'}
        value={search}
        onSearch={setSearch}
        className="mx-2.5 my-1 flex-none"
      />
      {load.at === 'ready' && (
        <div className="flex-none px-2.5 pt-0.5 pb-1.5">
          <FilterChips
            label="Kinds of pieces"
            chips={[
              { id: 'all' as const, title: 'All', count: pieces.length },
              ...categories.map(({ count, id }) => ({ id, title: names[id], count })),
            ]}
            chosen={category ?? 'all'}
            onChoose={(id) => {
              look(null, 'pointer');
              setCategory(id === 'all' ? null : id);
            }}
          />
        </div>
      )}
      <div data-shelf-scroll className="min-h-0 flex-1 overflow-y-auto pr-3 pb-2 pl-2.5">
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
      </div>
    </div>
  );
}
