import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { previewRange } from '../../player/rangePreview.ts';

/** A pointer that only crosses the chip moves nothing. */
const restMs = 350;

/** A stretch of the film among words: it plays while the pointer rests on it, a press goes there. */
export function RangeChip({ start, end = start }: { start: Seconds; end?: Seconds | undefined }) {
  const { player } = useFilm();
  const [pointed, setPointed] = useState(false);
  useEffect(() => {
    if (!pointed || end <= start) return;
    let stop: (() => void) | undefined;
    const timer = setTimeout(
      () => (stop = previewRange(player, { start, end }, { keepPaused: reducedMotion() })),
      restMs,
    );
    return () => {
      clearTimeout(timer);
      stop?.();
    };
  }, [end, player, pointed, start]);
  return (
    <span
      data-range-chip
      onPointerEnter={({ pointerType }) => setPointed(pointerType === 'mouse')}
      onPointerLeave={() => setPointed(false)}
    >
      <TimeChip seconds={start} until={end > start ? end : undefined} onSeek={player.seek} />
    </span>
  );
}
