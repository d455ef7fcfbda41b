/*
 * Draws a row's volume as a percentage that can be dragged sideways or stepped with the arrow
 * keys. While a change is under way the number comes from local state; the clips are written when
 * a drag is kept or a key is pressed. The local number is dropped once that write resolves, and
 * the saved volume shows again.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';

const MOST = 200;
const percent = (gain: number) => Math.round(gain * 100);

/** How loud a row is. The number is drawn to the side, or stepped with the arrows. */
export function RowVolume({ row }: { row: TrackRow }) {
  const { edits } = useFilm();
  // Read from the row's first clip alone, though a write sets every clip of the row. A clip
  // without a volume counts as a gain of 1, shown as 100.
  const saved = percent(row.clips[0]!.volume ?? 1);
  const [moving, setMoving] = useState<number>();
  const shown = moving ?? saved;

  const fit = (value: number) => Math.min(MOST, Math.max(0, Math.round(value)));
  function write(value: number) {
    // The attribute holds a gain and not a percentage, so 85 is written as "0.85".
    const writes = { 'data-volume': String(value / 100) };
    void edits
      .onSetElementsAttributeQuiet(
        row.clips.map((clip) => ({ clip, writes })),
        `Volume of ${row.name}`,
      )
      .then(() => setMoving(undefined));
  }

  return (
    <span
      role="spinbutton"
      tabIndex={0}
      aria-label={`Volume of ${row.name}`}
      aria-valuenow={shown}
      aria-valuemin={0}
      aria-valuemax={MOST}
      aria-valuetext={`${shown} percent`}
      className="figures flex-none cursor-ew-resize touch-none rounded-clip px-0.5 text-micro text-ink-3 transition-colors hover:text-ink narrow:hidden"
      onKeyDown={(event) => {
        // Any other key gives undefined and goes on its way untouched.
        const step = { ArrowUp: 5, ArrowDown: -5 }[event.key];
        if (step === undefined) return;
        event.preventDefault();
        event.stopPropagation();
        setMoving(fit(shown + step));
        write(fit(shown + step));
      }}
      onPointerDown={(press) => {
        if (press.button !== 0) return;
        press.stopPropagation();
        // Kept outside React state, because onEnd still sees the values of the render in which the
        // press began. Each x is added to the number at the press: 80 with an x of 30 gives 110,
        // and 190 with 30 stops at 200.
        let latest = shown;
        followPointer(press, {
          onMove({ x }) {
            latest = fit(shown + x);
            setMoving(latest);
          },
          onEnd(kept) {
            // A drag that was not kept, or that came back to the saved number, writes nothing.
            if (kept && latest !== saved) write(latest);
            else setMoving(undefined);
          },
        });
      }}
    >
      {shown}%
    </span>
  );
}
