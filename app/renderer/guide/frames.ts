/** For a page that is given no frames. Milliseconds. */
const GRACE = 250;

/**
 * Calls `draw` with each frame, from 0 to 1, for so many milliseconds. It comes to its end also where frames stop, and at
 * once, without another call, when the signal says that it is over.
 */
export function forFrames(lasts: number, signal: AbortSignal, draw: (progress: number) => void): Promise<void> {
  if (signal.aborted) return Promise.resolve();
  return new Promise((settle) => {
    const begun = performance.now();
    let request = 0;
    const end = () => {
      cancelAnimationFrame(request);
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      settle();
    };
    const finish = () => {
      draw(1);
      end();
    };
    const step = () => {
      const progress = (performance.now() - begun) / lasts;
      if (progress >= 1 || lasts <= 0) return finish();
      draw(progress);
      if (!signal.aborted) request = requestAnimationFrame(step);
    };
    const timer = setTimeout(finish, lasts + GRACE);
    signal.addEventListener('abort', end);
    step();
  });
}
