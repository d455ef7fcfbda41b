import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';

/** A word with the voice that says it, as the speech service names it within one part of the recording. */
export interface HeardWord extends Span {
  speaker?: string | undefined;
  chunk: number;
}

const joins: Seconds = 1;
const windowLength: Seconds = 4;
const shortestWindow: Seconds = 1.5;

/** By part in order, then by voice in the order in which they are first heard: when each of them speaks. */
export function speakerTurns(words: readonly HeardWord[]): { chunk: number; turns: Map<string, Span[]> }[] {
  const parts = new Map<number, Map<string, Span[]>>();
  let before: HeardWord | undefined;
  for (const word of words.toSorted((a, b) => a.start - b.start)) {
    const { chunk, end, speaker, start } = word;
    if (speaker === undefined) continue;
    if (!parts.has(chunk)) parts.set(chunk, new Map());
    const voices = parts.get(chunk)!;
    if (!voices.has(speaker)) voices.set(speaker, []);
    const turns = voices.get(speaker)!;
    const last = turns.at(-1);
    const goesOn = before?.speaker === speaker && before.chunk === chunk;
    if (last && goesOn && start - last.end <= joins + 1e-9) last.end = Math.max(last.end, end);
    else turns.push({ start, end });
    before = word;
  }
  return [...parts].toSorted(([a], [b]) => a - b).map(([chunk, turns]) => ({ chunk, turns }));
}

/** A stretch of speech in pieces that are long enough to know a voice by, and short enough to be one person's. */
export function speechWindows(words: readonly Span[]): Span[] {
  const [first] = words;
  if (!first) return [];
  const length = Math.max(...words.map(({ end }) => end)) - first.start;
  const count = Math.max(1, Math.ceil(length / windowLength - 1e-9));
  const windows: (Span | undefined)[] = Array.from({ length: count });
  for (const { start, end } of words) {
    const at = Math.min(count - 1, Math.floor(((start - first.start) / length) * count + 1e-9));
    const window = windows[at];
    if (window) window.end = Math.max(window.end, end);
    else windows[at] = { start, end };
  }
  return windows.filter((window) => window !== undefined && window.end - window.start >= shortestWindow) as Span[];
}
