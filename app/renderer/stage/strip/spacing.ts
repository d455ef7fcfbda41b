/** Room between letters that suits a text of this size. Pixels, like the size. */
export function spacingRange(size: number): { min: number; max: number } {
  return { min: -Math.max(2, Math.round(size * 0.1)), max: Math.max(10, Math.round(size * 0.5)) };
}

/** `set` is null where the typeface decides, which is shown as the usual 1.2. */
export const lineHeightText = (value: number, set: number | null): string =>
  set === null && value === 1.2 ? 'Auto' : String(Math.round(value * 100) / 100);
