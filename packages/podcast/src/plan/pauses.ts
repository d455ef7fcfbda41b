import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { SilenceSetting } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { PlannedCut } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';
import { spansIn } from './snapCut.ts';

/** What is left before the first word, and behind the last one: a picture needs a moment. */
const edgeRoom = { first: 0.4, last: 1 };
/** A laugh is let come and go. */
const laughRoom: Seconds = 0.4;
const shortestPauseCut: Seconds = 0.2;
/** Share of a silence between words that may sound: more than that is something that happens, not a pause. */
const mostSound = 0.35;

/**
 * The stretches longer than `longest` in which nobody says a word. `gaps`: where the sound is quiet, if that is known; then
 * what is filled with other sounds, such as applause, is none.
 */
export function silencesBetween(
  words: readonly Span[],
  duration: Seconds,
  longest: Seconds,
  gaps: readonly Span[] = [],
): RecordingSpan[] {
  const silences: RecordingSpan[] = [];
  let from = 0;
  for (const { start, end } of [...words, { start: duration, end: duration }]) {
    if (start - from > longest) silences.push({ start: from, end: start });
    from = Math.max(from, end);
  }
  return gaps.length === 0 ? silences : silences.filter((silence) => soundIn(silence, gaps) <= mostSound);
}

function soundIn({ start, end }: Span, gaps: readonly Span[]): number {
  const quiet = spansIn(gaps, { start, end }).reduce(
    (sum, gap) => sum + Math.min(gap.end, end) - Math.max(gap.start, start),
    0,
  );
  return 1 - quiet / (end - start);
}

/** Takes the middle out of long pauses: their beginning belongs to who spoke, and their end is the breath of who will. */
export function pauseCuts(
  silences: readonly RecordingSpan[],
  { max, left = max }: Pick<SilenceSetting, 'max' | 'left'>,
  { laughs, covered }: { laughs: readonly Span[]; covered: RecordingSpan },
): PlannedCut[] {
  if (max === undefined || left === undefined) return [];
  return silences
    .filter(({ start, end }) => end - start > max)
    .flatMap(({ start, end }) => {
      const [from, to] = [
        start <= covered.start ? covered.start : start + left / 2,
        end >= covered.end ? covered.end : end - (start <= covered.start ? edgeRoom.first : left / 2),
      ];
      const pause = { start: end >= covered.end ? start + edgeRoom.last : from, end: to };
      return without(
        pause,
        laughs.map((laugh) => ({ start: laugh.start - laughRoom, end: laugh.end + laughRoom })),
      );
    })
    .filter(({ start, end }) => end - start >= shortestPauseCut)
    .map(({ start, end }) => ({ start: roundTime(start), end: roundTime(end), why: 'pause' as const }));
}

/** What the others leave of a span. */
export function without(span: Span, others: readonly Span[]): Span[] {
  const left: Span[] = [];
  let { start } = span;
  for (const other of others.toSorted((a, b) => a.start - b.start)) {
    if (other.end <= start || other.start >= span.end) continue;
    if (other.start > start) left.push({ start, end: other.start });
    start = Math.max(start, other.end);
  }
  if (start < span.end) left.push({ start, end: span.end });
  return left;
}
