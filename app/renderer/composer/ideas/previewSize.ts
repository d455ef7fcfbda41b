/** Around the card stay: 104 px at each side for the steps, and above and below it room for the words. */
const [BESIDE, ABOVE_AND_BELOW, PADDING, WIDEST] = [208, 232, 32, 760];

/** Pixels. `shape`: width over height of the film. */
export function previewSize(shape: number, window: { width: number; height: number }) {
  const byHeight = (window.height - ABOVE_AND_BELOW) * shape + PADDING;
  const width = Math.max(PADDING + 1, Math.min(WIDEST, window.width - BESIDE, byHeight));
  return { width, filmHeight: (width - PADDING) / shape };
}
