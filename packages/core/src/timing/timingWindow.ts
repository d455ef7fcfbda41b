/*
 * Turns the raw timing values of one element into numbers, with null for what is absent or
 * unusable. A positive length settles the window; an end is looked at only without one. A start
 * below 0 becomes 0.
 */
import { parseNumeric, parseStartExpression } from '../contract/startExpression.ts';

/** A finite number above 0, else null. */
export function positive(value: number | null | undefined): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
}

type TimingText = number | string | null | undefined;

export interface TimingWindow {
  start: number;
  duration: number | null;
  end: number | null;
}

/** The window that an element's attributes give, without asking any other element. Null without an absolute start. */
export function resolveAuthoredTimingWindow(timing: {
  start: TimingText;
  duration?: TimingText;
  authoredDuration?: TimingText;
  end?: TimingText;
  authoredEnd?: TimingText;
}): TimingWindow | null {
  // Numbers go through the same parser as text. A reference gives null, as it needs another
  // element's times.
  const expression = parseStartExpression(String(timing.start ?? ''));
  if (expression?.kind !== 'absolute') return null;
  const start = Math.max(0, expression.value);

  const duration = positive(numberOf(timing.duration)) ?? positive(numberOf(timing.authoredDuration));
  if (duration !== null) return { start, duration, end: start + duration };

  // An end that is not after the start is skipped: start 2, end 1 and authored end 5 give a
  // duration of 3.
  const end = [timing.end, timing.authoredEnd].map(numberOf).find((value) => value !== null && value > start) ?? null;
  return { start, duration: end === null ? null : end - start, end };
}

function numberOf(value: TimingText): number | null {
  return typeof value === 'number' ? (Number.isFinite(value) ? value : null) : parseNumeric(value);
}
