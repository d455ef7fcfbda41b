import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { spansIn } from '../plan/snapCut.ts';

export interface SpeakerTurn extends RecordingSpan {
  seat: Seat;
}

/** Microphones hear a voice begin a little later than a recogniser, and a short answer not at all. */
const near: Seconds = 0.4;
/** Who goes on after a longer silence begins a new turn. */
const turnGap: Seconds = 1;

/** Each word has the seat of whoever's microphone leads while it is said; without one, of the same voice around it. */
export function seatsFromTurns(words: readonly RecordedWord[], turns: readonly SpeakerTurn[]): RecordedWord[] {
  const seated = words.map((word): RecordedWord => {
    const heard = new Map<Seat, Seconds>();
    for (const turn of spansIn(turns, { start: word.start - near, end: word.end + near })) {
      const inside = Math.min(turn.end, word.end) - Math.max(turn.start, word.start);
      // Beside the word it counts little, but better than nothing.
      heard.set(turn.seat, (heard.get(turn.seat) ?? 0) + Math.max(inside, 0.001));
    }
    const [best] = [...heard].toSorted(([, a], [, b]) => b - a);
    return { ...word, seat: best?.[0] ?? null };
  });
  return seated.map((word, at) => {
    if (word.seat !== null) return word;
    const beside = [seated[at - 1], seated[at + 1]].find(
      (other) => other?.seat !== null && other !== undefined && other.speaker === word.speaker,
    );
    return { ...word, seat: beside?.seat ?? null };
  });
}

/** Who speaks when, by the words. */
export function turnsFromWords(words: readonly RecordedWord[]): SpeakerTurn[] {
  const turns: SpeakerTurn[] = [];
  for (const { seat, start, end } of words) {
    if (typeof seat !== 'number') continue;
    const last = turns.at(-1);
    if (last?.seat === seat && start - last.end <= turnGap) last.end = Math.max(last.end, end);
    else turns.push({ seat, start, end });
  }
  return turns;
}

/** Two people are heard at once for so long, or one has only begun before the other had ended. */
const shortestOverlap: Seconds = 0.8;

/** Where people talk at the same time, by the words. */
export function overlapsInWords(words: readonly RecordedWord[]): RecordingSpan[] {
  const overlaps: RecordingSpan[] = [];
  for (const [at, word] of words.entries())
    for (const other of words.slice(at + 1, at + 6)) {
      if (other.start >= word.end || other.seat === word.seat) continue;
      const end = Math.min(word.end, other.end);
      const last = overlaps.at(-1);
      if (last && other.start - last.end <= turnGap / 2) last.end = Math.max(last.end, end);
      else overlaps.push({ start: other.start, end });
    }
  return overlaps.filter(({ start, end }) => end - start >= shortestOverlap);
}
