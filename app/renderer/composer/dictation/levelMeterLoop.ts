/**
 * Smooths the loudness on every frame but moves the bars on only every 60 ms or later, so they
 * scroll at a readable pace while the glow follows at once.
 */
export const meterBars = 14;

const shiftEveryMs = 60;
const smoothing = 0.7;

/** Draws how loud it is, frame after frame: the newest bar at the end. Answers the stop. */
export function levelMeterLoop(level: () => number, bars: HTMLElement, glow?: HTMLElement | null): () => void {
  const history: number[] = [];
  let smooth = 0;
  let shifted = 0;
  let frame = 0;
  const draw = (now: number) => {
    smooth = smoothing * smooth + (1 - smoothing) * level();
    if (now - shifted >= shiftEveryMs) {
      history.push(smooth);
      if (history.length > meterBars) history.shift();
      shifted = now;
    }
    if (glow) glow.style.opacity = String(0.25 + 0.75 * smooth);
    for (const [at, bar] of [...bars.children].entries()) {
      // With 3 values so far, bar 13 shows the newest, bar 11 the oldest, and bar 10 asks for
      // index -1 and rests at 0.15.
      const value = history[at - meterBars + history.length] ?? 0;
      (bar as HTMLElement).style.transform = `scaleY(${0.15 + 0.85 * value})`;
    }
    frame = requestAnimationFrame(draw);
  };
  frame = requestAnimationFrame(draw);
  return () => cancelAnimationFrame(frame);
}
