import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';

const sameTime: Seconds = 1e-6;
/** Words of several people overlap, but none lies further than this behind the one that began after it. */
const overlapping = 16;

/** Where the spans begin that start at or after the time; they lie in order. */
export function firstFrom(spans: readonly Span[], time: Seconds): number {
  let [low, high] = [0, spans.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (spans[middle]!.start < time) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Those that reach into the span. */
export function spansIn<Item extends Span>(spans: readonly Item[], { start, end }: Span): Item[] {
  const until = firstFrom(spans, end);
  return spans.slice(Math.max(0, firstFrom(spans, start) - overlapping), until).filter((span) => span.end > start);
}

/**
 * Moves the edges of a cut to the nearest silence on either side, over whatever sounds in between, and never into a word
 * beside it. Words and gaps lie in order.
 */
export function snapCutToGaps<Cut extends RecordingSpan>(cut: Cut, words: readonly Span[], gaps: readonly Span[]): Cut {
  const until = firstFrom(words, cut.start + sameTime);
  const ended = words.slice(Math.max(0, until - overlapping), until).filter(({ end }) => end <= cut.start + sameTime);
  const before = Math.max(0, ...ended.map(({ end }) => end));
  const after = words[firstFrom(words, cut.end - sameTime)]?.start ?? Infinity;
  let { start, end } = cut;

  const silenceBefore = gaps[firstFrom(gaps, cut.start) - 1];
  if (silenceBefore && silenceBefore.end > before && silenceBefore.end <= cut.start)
    start = Math.max(before, silenceBefore.end);
  const next = firstFrom(gaps, cut.end);
  const silenceAfter = gaps[next - 1] && gaps[next - 1]!.end > cut.end ? undefined : gaps[next];
  if (silenceAfter && silenceAfter.start < after) end = Math.min(after, silenceAfter.start);
  return { ...cut, start: roundTime(start), end: roundTime(end) };
}
