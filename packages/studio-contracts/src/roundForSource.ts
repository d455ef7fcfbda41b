/** How a number stands in a composition: at most three decimals, no "-0". Round once, when it is written. */
export function roundForSource(value: number): number {
  return Math.round(value * 1000) / 1000 + 0;
}
