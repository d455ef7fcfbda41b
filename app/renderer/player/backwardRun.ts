import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface BackwardParts {
  rate: () => number;
  /** Moves the film by so much. Answers whether the run goes on. */
  step: (by: Seconds) => boolean;
}

/** No browser plays media backwards: the film is sought a little earlier with every frame of the screen, in silence. */
export function createBackwardRun({ rate, step }: BackwardParts) {
  let request: number | undefined;
  const stop = () => {
    if (request !== undefined) cancelAnimationFrame(request);
    request = undefined;
  };
  return {
    isRunning: () => request !== undefined,
    start() {
      stop();
      let before = performance.now();
      request = requestAnimationFrame(function tick() {
        const now = performance.now();
        request = requestAnimationFrame(tick);
        if (!step(((before - now) / 1000) * rate())) stop();
        before = now;
      });
    },
    stop,
  };
}
