import { useEffect, useState, type RefObject } from 'react';
import { track } from '../../frame/reports.ts';
import { keyOf } from '../../studio/clipKey.ts';
import type { Seam } from '../../studio/tracks/seams.ts';
import { scaleNow, timeAt } from '../view/timelineGeometry.ts';

/** Pixels from a seam within which it is meant. */
const NEAR = 14;
/** Milliseconds that the pointer rests there: a hand on its way to trim a clip sees nothing. */
const REST = 180;

/** The seam that the pointer rests near, by the key of its second clip. */
export function useSeamHover(marker: RefObject<Element | null>, seams: readonly Seam[]): string | null {
  const [hovered, setHovered] = useState<string | null>(null);
  useEffect(() => {
    const row = marker.current?.parentElement;
    if (!row || seams.length === 0) return;
    let near: string | null = null;
    let resting = 0;
    const look = (seam: Seam | undefined) => {
      const key = seam ? keyOf(seam.right) : null;
      if (key === near) return;
      near = key;
      clearTimeout(resting);
      if (key === null) return setHovered(null);
      resting = window.setTimeout(() => {
        track('transition_badge_shown:hover');
        setHovered(key);
      }, REST);
    };
    const move = (event: PointerEvent) => {
      const time = timeAt(event);
      const isNear = (seam: Seam) => Math.abs(seam.time - time) * scaleNow() <= NEAR;
      if (!event.buttons) look(seams.find(isNear));
    };
    const leave = () => look(undefined);
    const press = ({ target }: Event) => {
      if (!(target as Element).closest('[data-seam-badge]')) leave();
    };
    const ended = new AbortController();
    const { signal } = ended;
    row.addEventListener('pointermove', move as EventListener, { signal });
    row.addEventListener('pointerleave', leave, { signal });
    row.addEventListener('pointerdown', press, { signal });
    document.addEventListener('scroll', leave, { signal, capture: true, passive: true });
    return () => {
      ended.abort();
      clearTimeout(resting);
      setHovered(null);
    };
  }, [marker, seams]);
  return hovered;
}
