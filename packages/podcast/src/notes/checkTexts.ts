/*
 * Trims and checks short texts and chapter lists, and gives back the cleaned values or throws a
 * Refusal that says what to change. checkChapters sends each title through oneLine and rounds each
 * time first, then walks the rounded list in order, so the checks judge the same whole seconds
 * that the caller gets back.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

interface Chapter {
  time: Seconds;
  title: string;
}

export const chapterLimits = { fewest: 3, most: 30, apart: 10, title: 70 } as const;

/** A line of text for people. `what`: "summary", "chapter 2 title". */
export function oneLine(text: unknown, most: number, what: string): string {
  if (typeof text !== 'string') throw new Refusal(`The ${what} must be text.`);
  // Trimming comes first, so a line break at either end is dropped and not refused, and outer
  // blanks do not count towards the length.
  const line = text.trim();
  if (!line) throw new Refusal(`The ${what} is empty.`);
  if (/[\n\r]/.test(line)) throw new Refusal(`The ${what} must be one line.`);
  if (line.length > most) throw new Refusal(`The ${what} is ${line.length} characters; at most ${most}.`);
  return line;
}

/** Chapters as video sites take them, in whole seconds. */
export function checkChapters(
  chapters: readonly { time: unknown; title: unknown }[],
  length: Seconds,
  kind: 'episode' | 'video' = 'episode',
): Chapter[] {
  const { apart, fewest, most, title: longest } = chapterLimits;
  if (chapters.length < fewest || chapters.length > most)
    throw new Refusal(`Give ${fewest} to ${most} chapters (YouTube shows none with fewer than ${fewest}).`);
  const clean = chapters.map(({ time, title }, place) => ({
    time: Math.round(Number(time)),
    title: oneLine(title, longest, `chapter ${place + 1} title`),
  }));
  for (const [place, { time }] of clean.entries()) {
    const number = place + 1;
    if (!Number.isFinite(time) || time < 0 || time >= length)
      throw new Refusal(`Chapter ${number} is at ${time} s, outside the ${Math.round(length)} s ${kind}.`);
    if (place === 0 && time !== 0) throw new Refusal('The first chapter must be at 0.');
    // The first chapter has none before it, so its gap is Infinity and passes. One test covers
    // spacing, order and duplicates: 10 after 20 gives -10, and the same time twice gives 0.
    const gap = time - (clean[place - 1]?.time ?? -Infinity);
    if (gap < apart)
      throw new Refusal(`Chapter ${number} is ${gap} s after the one before; at least ${apart}, in order.`);
  }
  return clean;
}
