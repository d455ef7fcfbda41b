import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { seamsOf, type Seam } from '../tracks/seams.ts';
import { rowsOf } from '../tracks/trackRows.ts';
import { placeClips, placeOfNewRow } from './placeClips.ts';

export interface BlockPlace {
  start: Seconds;
  duration: Seconds;
  /** As it is shown. */
  row: number;
  /** None is free: a new one opens above that row. */
  opens: boolean;
}

const isTransition = ({ tags }: Pick<CatalogItem, 'tags'>) => tags.includes('transition');

/** The cut that is nearest to a moment. */
function nearestSeam(elements: readonly TimelineElement[], time: Seconds): Seam | undefined {
  const distance = (seam: Seam) => Math.abs(seam.time - time);
  return rowsOf(elements)
    .flatMap(({ clips }) => seamsOf(clips))
    .sort((one, other) => distance(one) - distance(other))[0];
}

/** Where a block of the catalogue lands: at the playhead; a transition with its middle, which hides all, over a cut. */
export function blockPlace(
  elements: readonly TimelineElement[],
  block: Pick<CatalogItem, 'tags' | 'duration'>,
  playhead: Seconds,
): BlockPlace {
  const duration = block.duration ?? 5;
  const cut = isTransition(block) ? (nearestSeam(elements, playhead)?.time ?? playhead) : undefined;
  // A film begins with its first clip.
  const wanted = cut === undefined ? playhead : cut - duration / 2;
  const start = elements.length === 0 ? 0 : Math.max(0, wanted);
  const { renumbers, tracks } = placeClips(elements, [{ tag: 'div', compositionSrc: 'new', start, duration }]);
  const rows = rowsOf(elements);
  // Others make room only for a new one.
  const row = renumbers.length > 0 ? undefined : rows.find(({ authored }) => authored === tracks[0]);
  return { start, duration, row: row?.index ?? placeOfNewRow(rows, 'picture'), opens: row === undefined };
}
