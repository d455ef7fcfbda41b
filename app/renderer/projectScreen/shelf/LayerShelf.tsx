/*
 * Lists the elements on the picture and selects the one that is pressed. `followLayers` runs
 * `layersNow` against the preview and hands the result to the state, which the rows are drawn
 * from. A row can be chosen by click, by Enter or Space, or through the stage menu, and all of
 * these go through `choose`, which reads the element anew before selecting it. A counter shared by
 * those calls lets the latest press win.
 */
import { CAPTION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { TreeRow } from '@vantora/kit/pieces/TreeRow.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import { useEffect, useState } from 'react';
import type { PreviewLink } from '../../player/previewLink.ts';
import { StageMenu } from '../../stage/StageMenu.tsx';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import type { Film } from '../../studio/film.ts';
import { collectLayerTargets, type LayerTarget } from '../../studio/layers/layerList.ts';
import { readableLabel } from '../../studio/layers/layerLabel.ts';
import { followLayers } from '../../studio/layers/offCanvas.ts';
import { orderLayers } from '../../studio/layers/orderLayers.ts';
import { readElement } from '../../studio/layers/selectElement.ts';
import { useStudio } from '../../studio/store/studioStore.ts';

type Layer = LayerTarget & { zIndex: number };

/** What is on the picture now, the front first: also what lies behind something, or is too small to be pressed. */
export function LayerShelf() {
  const film = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const chosen = useStudio(({ stageSelection }) => stageSelection?.handle);
  // Undefined until the first answer has come, so the note about an empty picture waits for a list
  // that is known to be empty.
  const [layers, setLayers] = useState<Layer[]>();
  useEffect(() => followLayers(film, layersNow, setLayers), [film]);
  const roving = useRoving<HTMLDivElement>();

  const list = (
    <div
      {...roving}
      role="tree"
      aria-label="Layers"
      data-layers
      className="min-h-0 flex-1 overflow-y-auto pr-3 pb-2 pl-2.5"
    >
      {layers?.map(({ depth, handle, label, tagName }) => (
        <TreeRow
          key={handle}
          role="treeitem"
          aria-level={depth + 1}
          aria-selected={handle === chosen}
          data-rove=""
          data-layer={handle}
          depth={depth}
          chosen={handle === chosen}
          onClick={() => void choose(film, handle)}
          onKeyDown={(event) => {
            // Other keys go on up to the list. Enter and Space stop here, and Space is kept from
            // scrolling.
            if (event.key !== 'Enter' && event.key !== ' ') return;
            event.preventDefault();
            event.stopPropagation();
            void choose(film, handle);
          }}
          className="outline-offset-[-2px]!"
        >
          <Icon name={icons[tagName] ?? 'square'} size={14} className="flex-none" />
          <span className="truncate">{readableLabel({ label, tagName })}</span>
        </TreeRow>
      ))}
      {layers?.length === 0 && (
        <EmptyPlace title="Nothing is on the picture now" className="mt-1">
          Go to another moment of the film.
        </EmptyPlace>
      )}
    </div>
  );
  return (
    <>
      <p className="flex-none px-4 pt-1 pb-1.5 text-tool text-ink-2">On the picture now, the front first</p>
      {refused && (
        <p data-layers-blocked className="flex-none px-4 pb-1.5 text-tool text-ink-2">
          {refused}
        </p>
      )}
      <StageMenu
        trigger={list}
        choose={async ({ target }) => {
          // The menu is asked for on the whole list, so the press may have hit an empty place; the
          // answer is then false.
          const row = (target as Element).closest<HTMLElement>('[data-layer]');
          return row !== null && choose(film, row.dataset.layer!);
        }}
      />
    </>
  );
}

const icons: Partial<Record<string, IconName>> = {
  img: 'image',
  svg: 'image',
  canvas: 'image',
  video: 'film',
  h1: 'font',
  h2: 'font',
  h3: 'font',
  p: 'font',
  span: 'font',
};

/** Those that are to be seen, with what they lie in. A line of captions is no layer of its own. */
async function layersNow(link: PreviewLink): Promise<Layer[]> {
  // The selector matches what lies inside a captions element, not that element itself.
  const [all, lines] = await Promise.all([
    collectLayerTargets(link),
    link.request('query', `[${CAPTION_ATTRIBUTES.recording}] *`),
  ]);
  // If the query gives no answer the set is empty, and no layer is left out.
  const inCaptions = new Set(lines?.matches.map(({ handle }) => handle));
  const layers = all.filter(({ handle }) => !inCaptions.has(handle));
  // Relies on each layer being followed directly by what lies in it. The first later layer of the
  // same or lesser depth ends that run: after a hidden layer of depth 0, depths 1, 2, 0 give an
  // end of 2, so the first two are looked at. One visible layer among them keeps the hidden one in
  // the list. With no such end, the run goes to the last layer.
  const seen = layers.filter(({ depth, rect, visible }, at) => {
    const after = layers.slice(at + 1);
    const end = after.findIndex((other) => other.depth <= depth);
    return (
      (visible && rect.width >= 1 && rect.height >= 1) ||
      after.slice(0, end < 0 ? undefined : end).some((other) => other.visible)
    );
  });
  // The answers keep the order of `seen`, which is why they can be matched by index below.
  const styles = await Promise.all(seen.map(({ handle }) => link.request('computed-styles', handle, ['z-index'])));
  // `auto` or a missing style parses to NaN, which counts as 0.
  return orderLayers(
    seen.map((layer, at) => ({ ...layer, zIndex: Number.parseInt(styles[at]?.['z-index'] ?? '') || 0 })),
  );
}

/**
 * Kept outside the component, so that presses on rows and in the menu are numbered in one
 * sequence.
 */
let presses = 0;

/** Answers whether it is still there. */
async function choose({ player }: Film, handle: LayerTarget['handle']): Promise<boolean> {
  const own = ++presses;
  const link = player.link();
  const { elements, selectOnStage } = useStudio.getState();
  const found = link && (await readElement(link, handle, elements));
  // Another press may have come during the reading. If A took 1 and B took 2, A finds 2 here,
  // selects nothing and answers false, however late it returns.
  if (own !== presses) return false;
  if (found) selectOnStage(found.selection, found.clip ? keyOf(found.clip) : null);
  return Boolean(found);
}
