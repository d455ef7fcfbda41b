import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { PointerEvent } from 'react';
import { create } from 'zustand';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { commentDraftOf } from '../composer/comments/commentDraft.ts';
import { commentAtTime, commentOnStretch } from './pointAt.ts';

/** Screen pixels: a hand that moves less has pressed. */
const THRESHOLD = 4;
const SNAP = 5;

/** The time under the pointer, or the edge of a clip that is within a few pixels of it. */
function snapToEdges(clientX: number, timeAt: (clientX: number) => Seconds): Seconds {
  const [time, from, to] = [timeAt(clientX), timeAt(clientX - SNAP), timeAt(clientX + SNAP)];
  const edges = useStudio.getState().elements.flatMap(({ duration, start }) => [start, start + duration]);
  const near = edges.filter((edge) => edge >= from && edge <= to);
  return near.toSorted((one, other) => Math.abs(one - time) - Math.abs(other - time))[0] ?? time;
}

/** Where the hand has one end of a stretch, and whether the edge of a clip has caught it. Null: it draws none. */
export const useStretchHand = create<{ at: Seconds | null; snapped: boolean }>(() => ({ at: null, snapped: false }));

export function moveEnd(clientX: number, timeAt: (clientX: number) => Seconds): Seconds {
  const at = snapToEdges(clientX, timeAt);
  useStretchHand.setState({ at, snapped: at !== timeAt(clientX) });
  return at;
}

export const letGoOfEnd = () => useStretchHand.setState({ at: null, snapped: false });

/**
 * A press with the comment tool on the seek bar. It comments on that moment, or, when the pointer moves on, on the
 * stretch.
 */
export function drawStretch(press: PointerEvent<Element>, film: Film, timeAt: (clientX: number) => Seconds): void {
  const { selectRange } = useStudio.getState();
  const [pressed, from] = [timeAt(press.clientX), snapToEdges(press.clientX, timeAt)];
  let stretch: { start: Seconds; end: Seconds } | null = null;
  film.player.seek(pressed);
  followPointer(press, {
    onMove({ x }, { clientX }) {
      const to = moveEnd(clientX, timeAt);
      stretch = Math.abs(x) > THRESHOLD && from !== to ? { start: Math.min(from, to), end: Math.max(from, to) } : null;
      selectRange(stretch);
    },
    onEnd(kept) {
      selectRange(null);
      letGoOfEnd();
      if (!kept) return;
      if (stretch) commentOnStretch(film, stretch);
      // Whoever is writing about a place on the picture only wants to look at another moment.
      else if (!commentDraftOf(film.path).getState().draft?.point) commentAtTime(film, pressed);
    },
  });
}
