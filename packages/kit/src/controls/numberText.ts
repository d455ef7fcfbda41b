export interface NumberRange {
  min?: number | undefined;
  max?: number | undefined;
  /** What one arrow press and one pixel of dragging change. */
  step?: number | undefined;
}

/** Reads what a person types: a decimal comma, a real minus sign and a unit behind the number are fine. */
export function readNumber(text: string): number | null {
  const match = /^([-+−]?)(\d+(?:[.,]\d*)?|[.,]\d+)\s*[\p{L}%°]*$/u.exec(text.trim());
  if (!match) return null;
  const size = Number(match[2]!.replace(',', '.'));
  return match[1] === '-' || match[1] === '−' ? -size : size;
}

/** Within its range, and free of the dust that adding tenths leaves behind. */
export function fitNumber(value: number, { min = -Infinity, max = Infinity }: NumberRange): number {
  return Number(Math.min(max, Math.max(min, value)).toFixed(6));
}

/** The value after `distance` steps; Shift takes ten at once, Alt a tenth. */
export function stepNumber(
  value: number,
  distance: number,
  range: NumberRange,
  { shiftKey, altKey }: { shiftKey: boolean; altKey: boolean },
): number {
  const factor = shiftKey ? 10 : altKey ? 0.1 : 1;
  return fitNumber(value + distance * (range.step ?? 1) * factor, range);
}
