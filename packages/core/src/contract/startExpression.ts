/**
 * What `data-start` may say:
 *
 *   2.5            seconds on the composition's own clock
 *   intro          when the element (or composition) "intro" ends
 *   intro + 0.5    half a second after it has ended
 *   intro - 0.5    half a second before it ends
 *
 * Blanks around the sign are allowed; where an id itself ends in a hyphen and digits ("card-2"), the sign needs a blank
 * before it, so that the id is never cut in two.
 */
export type StartExpression =
  | { kind: 'absolute'; value: number }
  | { kind: 'reference'; refId: string; offset: number };

const NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;
const REFERENCE = /^([^\s+]+?)(?:\s+([+-])\s*|(\+)\s*)(\d+\.?\d*(?:e[+-]?\d+)?|\.\d+)$/i;

/** The finite number that a timing attribute holds. */
export function parseNumeric(text: string | null | undefined): number | null {
  const trimmed = text?.trim() ?? '';
  if (!NUMBER.test(trimmed)) return null;
  const value = Number(trimmed);
  return Number.isFinite(value) ? value : null;
}

/** A size may bear its unit: "1920px". */
export const parsePixels = (text: string | null | undefined): number | null =>
  parseNumeric(text?.trim().replace(/px$/i, ''));

export function parseStartExpression(text: string | null | undefined): StartExpression | null {
  const trimmed = text?.trim() ?? '';
  const value = parseNumeric(trimmed);
  if (value !== null) return { kind: 'absolute', value };

  const match = REFERENCE.exec(trimmed);
  if (match) {
    const offset = Number(match[4]) * (match[2] === '-' ? -1 : 1);
    return { kind: 'reference', refId: match[1]!, offset };
  }
  // "01-hook" is an id; "3s", "2,5" and "00:03" are none.
  return /^(?![\d.,:]+[a-z]*$)[^\s+]+$/i.test(trimmed) ? { kind: 'reference', refId: trimmed, offset: 0 } : null;
}

export function formatStartExpression(start: StartExpression): string {
  if (start.kind === 'absolute') return String(start.value);
  if (start.offset === 0) return start.refId;
  return `${start.refId} ${start.offset < 0 ? '-' : '+'} ${Math.abs(start.offset)}`;
}
