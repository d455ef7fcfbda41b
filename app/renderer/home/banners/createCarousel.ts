import { create } from 'zustand';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { createTurns } from './turns.ts';

/** `run` counts the turns, so that a banner that comes round again begins anew. */
export interface Turn {
  at: number;
  run: number;
}

/** Whose turn it is, and the line that fills meanwhile. */
export function createCarousel() {
  const useAsked = create<Turn>(() => ({ at: 0, run: 0 }));
  let count = 1;
  let lines: HTMLElement | null = null;
  let line: Animation | undefined;

  const turns = createTurns({
    turnsByItself: () => count > 1 && !reducedMotion(),
    next: () => go(useAsked.getState().at + 1),
    fill(share, ms) {
      const from = Math.min(1, share);
      line?.cancel();
      line = lines
        ?.querySelector('[aria-current] [data-fill]')
        ?.animate({ scale: [`${from} 1`, `${ms > 0 ? 1 : from} 1`] }, { duration: Math.max(1, ms), fill: 'forwards' });
      if (turns.isHeld()) line?.pause();
    },
    pause(held) {
      if (held) line?.pause();
      // One that has ended would begin anew.
      else if (line && Number(line.currentTime) < Number(line.effect!.getComputedTiming().endTime)) line.play();
    },
  });

  function go(to: number) {
    turns.leave();
    line?.cancel();
    useAsked.setState(({ run }) => ({ at: to % count, run: run + 1 }));
  }
  return {
    useAsked,
    turns,
    go,
    setCount: (banners: number) => void (count = banners),
    attachLines: (element: HTMLElement | null) => void (lines = element),
  };
}
