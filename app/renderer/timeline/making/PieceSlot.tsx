import { useLookedAt } from '../../studio/store/lookedAt.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import { slotBox } from './slotBox.ts';

/** Pixels of a row that has still to open. */
const NEW_ROW = 18;

/** Where the piece of the catalogue would land that the person looks at, and how long it is. */
export function PieceSlot({ layout }: { layout: TrackLayout }) {
  const { piece, place } = useLookedAt();
  if (!piece || !place) return null;
  return (
    <div aria-hidden className="pointer-events-none absolute inset-y-0 right-0 left-(--headers) z-2">
      <div
        data-piece-slot
        data-opens={place.opens || undefined}
        className="absolute flex items-center overflow-hidden rounded-clip border-[1.5px] border-dashed border-accent-line bg-accent-soft px-1.5 data-opens:bg-raised text-micro font-strong whitespace-nowrap text-accent-ink"
        style={{
          ...slotBox(layout, place, place.duration),
          ...(place.opens && { top: layout.geometry.getPlaceTop(place.row) - NEW_ROW / 2, height: NEW_ROW }),
        }}
      >
        {piece.title}, {Number(place.duration.toFixed(1))} s
      </div>
    </div>
  );
}
