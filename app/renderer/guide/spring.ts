/** Points of the curve that are handed to the browser. */
const POINTS = 40;
/** The rest of a way that nobody sees any more. */
const STILL = 0.002;

/** A spring of unit mass that is let go: how long it moves, in milliseconds, and its curve as an easing. */
export function springCurve(stiffness: number, damping: number) {
  const frequency = Math.sqrt(stiffness);
  const ratio = Math.min(0.999, damping / (2 * frequency));
  const swing = frequency * Math.sqrt(1 - ratio ** 2);
  const seconds = Math.log(1 / STILL) / (ratio * frequency);
  const at = (time: number) =>
    1 -
    Math.exp(-ratio * frequency * time) *
      (Math.cos(swing * time) + ((ratio * frequency) / swing) * Math.sin(swing * time));
  const points = Array.from({ length: POINTS + 1 }, (_, point) => at((seconds * point) / POINTS).toFixed(4));
  return { duration: seconds * 1_000, easing: `linear(${points.join()})` };
}
