import { realTime } from './realTime.ts';
/** A hidden page is given no frames. Milliseconds. */
const LONGEST_FRAME = 100;

/** Resolves when what the page holds now has been handed to the screen. */
export function painted(): Promise<void> {
  return new Promise((resolve) => {
    const timer = realTime.setTimeout(resolve, LONGEST_FRAME);
    realTime.requestAnimationFrame(() =>
      realTime.requestAnimationFrame(() => {
        realTime.clearTimeout(timer);
        resolve();
      }),
    );
  });
}
