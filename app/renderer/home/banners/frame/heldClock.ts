import type { Relays } from './relays.ts';

const lookEveryMs = 100;

/** Time that stands still while Home holds the banner. Then no frames are asked for either: they would keep the screen busy. */
export function heldClock({ onHold }: Relays) {
  let heldSince: number | undefined;
  let heldMs = 0;
  onHold((held) => {
    if (held) heldSince ??= performance.now();
    else if (heldSince !== undefined) {
      heldMs += performance.now() - heldSince;
      heldSince = undefined;
    }
  });
  const now = () => (heldSince ?? performance.now()) - heldMs;

  async function frame(): Promise<void> {
    while (heldSince !== undefined) await new Promise((done) => setTimeout(done, lookEveryMs));
    await new Promise(requestAnimationFrame);
  }
  return {
    /** Calls `draw` with each frame, with the milliseconds since the first; the last time with all of them. */
    async forFrames(lasts: number, draw: (passed: number) => void) {
      const began = now();
      for (let passed = 0; passed < lasts; passed = now() - began) {
        draw(passed);
        await frame();
      }
      draw(lasts);
    },
  };
}

export type HeldClock = ReturnType<typeof heldClock>;
