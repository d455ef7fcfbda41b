import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { PointerEvent } from 'react';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { snappedTimeAt } from './clipGestures.ts';
import { eachFrame } from './eachFrame.ts';

/** Chooses the stretch of the film that the hand draws over: the next request is about it. */
export function drawRange(press: PointerEvent<HTMLElement>, film: Film): void {
  const { rangeSelection: before, selectRange } = useStudio.getState();
  const at = (pointer: Pick<MouseEvent, 'clientX'>) =>
    Math.min(snappedTimeAt(pointer, film), film.player.store.getState().duration);
  const from = at(press);
  const frames = eachFrame((pointer) => {
    const to = at(pointer);
    selectRange(from === to ? null : { start: Math.min(from, to), end: Math.max(from, to) });
  });
  selectRange(null);
  followPointer(press, {
    onMove: (_, event) => frames.to(event),
    onEnd(kept) {
      frames.stop();
      if (!kept) selectRange(before);
    },
  });
}
