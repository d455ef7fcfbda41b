import { gsap } from 'gsap/gsap-core';

export interface RunEase {
  /** Share of the way after a share of the time, both 0 to 1. */
  progress: (time: number) => number;
  /** When a share of the way is reached first. */
  time: (progress: number) => number;
}

/** How a tween runs through its keyframes; evenly where it has no ease, or one that only the film knows. */
export function readRunEase(name: string | undefined): RunEase {
  const curve =
    name === undefined || name === 'none' ? undefined : (gsap.parseEase(name) as RunEase['progress'] | undefined);
  if (typeof curve !== 'function') return { progress: (time) => time, time: (progress) => progress };
  return {
    progress: curve,
    time(progress) {
      let [low, high] = [0, 1];
      while (high - low > 1e-5) {
        const middle = (low + high) / 2;
        if (curve(middle) < progress) low = middle;
        else high = middle;
      }
      return progress <= 0 ? 0 : progress >= 1 ? 1 : high;
    },
  };
}
