import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { PointerEvent } from 'react';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { snappedTimeAt } from './clipGestures.ts';
import { eachFrame } from './eachFrame.ts';

/**
 * Chooses the stretch of the film that the hand draws over: the next request is about it. A press alone takes the nearer end of
 * the chosen one there; without one it reaches from the playhead.
 */
export function drawRange(press: PointerEvent<HTMLElement>, film: Film): void {
  const { rangeSelection: before, selectRange } = useStudio.getState();
  const at = (pointer: Pick<MouseEvent, 'clientX'>) =>
    Math.min(snappedTimeAt(pointer, film), film.player.store.getState().duration);
  const pressed = at(press);
  const other = before ? furtherEnd(before, pressed) : film.player.playhead.time();
  let from = other;
  const frames = eachFrame((pointer) => {
    const to = at(pointer);
    selectRange(spanOf(from, to));
  });
  followPointer(press, {
    onMove({ x }, event) {
      if (Math.abs(x) < 4 && from !== pressed) return;
      from = pressed;
      frames.to(event);
    },
    onEnd(kept) {
      frames.stop();
      if (from !== pressed) selectRange(spanOf(other, pressed));
      if (!kept) selectRange(before);
    },
  });
}

const spanOf = (one: Seconds, other: Seconds): Span | null =>
  one === other ? null : { start: Math.min(one, other), end: Math.max(one, other) };

const furtherEnd = ({ start, end }: Span, time: Seconds) =>
  Math.abs(time - start) < Math.abs(time - end) ? end : start;
