/*
 * Finds the empty place under the pointer, returns it for display and opens it on a still press.
 * Listeners sit on the parent of the given layer, and slotAt turns row and time into a slot. Each
 * press adds its own window listeners, which end with that press or with the effect.
 */
import { useEffect, useRef, useState, type RefObject } from 'react';
import { usePlayer } from '../../studio/FilmContext.ts';
import { rowAt, timeAt, trackLayout } from '../view/timelineGeometry.ts';
import { slotAt, type Slot } from './slotAt.ts';

/** Pixels; a press that moves further draws or drags. */
const STILL = 4;
/**
 * Anything in this list, or inside it, handles the pointer itself and counts as no empty place.
 */
const taken =
  'button, [data-clip], [data-timeline-lanes], [data-timeline-lane], [data-timeline-seam], [role="rowheader"], [data-slot-ghost]';

/** The empty place under the pointer. A press on it that stays where it is opens it. */
export function useSlotPointer(
  layer: RefObject<HTMLElement | null>,
  { isQuiet, onOpen }: { isQuiet: boolean; onOpen: (slot: Slot) => void },
): Slot | null {
  const duration = usePlayer((player) => player.duration);
  const [hovered, setHovered] = useState<Slot | null>(null);
  const open = useRef(onOpen);
  // Refreshed after each render, so the listeners reach the newest onOpen without being attached
  // again.
  useEffect(() => void (open.current = onOpen));

  useEffect(() => {
    const rows = layer.current?.parentElement;
    if (!rows || isQuiet) return;
    const slotUnder = (event: PointerEvent): Slot | null =>
      (event.target as Element).closest(taken)
        ? null
        : slotAt(trackLayout().rows, Math.floor(rowAt(event)), timeAt(event), duration);
    const hover = (event: PointerEvent) => {
      // No place is offered while a button is held.
      const now = event.buttons === 0 ? slotUnder(event) : null;
      // Keeping the old object for the same row and start spares a render on each move within one
      // gap.
      setHovered((before) => (before?.row === now?.row && before?.start === now?.start ? before : now));
    };
    const leave = () => setHovered(null);
    const ended = new AbortController();
    const { signal } = ended;
    const press = (down: PointerEvent) => {
      const slot = down.button === 0 && !down.shiftKey && !down.altKey ? slotUnder(down) : null;
      if (!slot) return;
      const pressed = new AbortController();
      const drop = () => pressed.abort();
      const until = { signal: AbortSignal.any([pressed.signal, signal]) };
      // The press may be captured by whoever draws a box around clips.
      window.addEventListener(
        'pointerup',
        ({ clientX, clientY }) => {
          drop();
          // The slot is the one found at the press. Moving 2 pixels across and 3 down is about 3.6
          // and opens it; 3 and 3 is about 4.2 and doesn't.
          if (Math.hypot(clientX - down.clientX, clientY - down.clientY) <= STILL) open.current(slot);
        },
        until,
      );
      window.addEventListener('pointercancel', drop, until);
      // Scroll events of inner elements don't bubble, so the window sees them only while
      // capturing.
      window.addEventListener('scroll', drop, { ...until, capture: true, passive: true });
    };
    rows.addEventListener('pointermove', hover, { signal });
    rows.addEventListener('pointerleave', leave, { signal });
    rows.addEventListener('pointerdown', press, { signal });
    return () => {
      ended.abort();
      setHovered(null);
    };
  }, [layer, isQuiet, duration]);
  return hovered;
}
