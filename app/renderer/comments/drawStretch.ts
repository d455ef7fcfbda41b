import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { PointerEvent } from 'react';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { beginComment, commentOnStretch } from './pointAt.ts';

/** Screen pixels: a hand that moves less has pressed. */
const THRESHOLD = 4;

/** With the comment tool on the film's length: a press is about that moment, a movement about the stretch under it. */
export function drawStretch(press: PointerEvent<Element>, film: Film, timeAt: (clientX: number) => Seconds): void {
  const { selectRange } = useStudio.getState();
  const from = timeAt(press.clientX);
  let stretch: { start: Seconds; end: Seconds } | null = null;
  film.player.seek(from);
  followPointer(press, {
    onMove({ x }, { clientX }) {
      const to = timeAt(clientX);
      stretch = Math.abs(x) > THRESHOLD ? { start: Math.min(from, to), end: Math.max(from, to) } : null;
      selectRange(stretch);
    },
    onEnd(kept) {
      selectRange(null);
      if (!kept) return;
      if (stretch) commentOnStretch(film, stretch);
      else beginComment(film, { time: from });
    },
  });
}
