import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { CutPlan, EpisodeSettings, PlannedCut, RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { fillerSettings, silenceSettingOf, usualSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { roundTime, SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { cutOf, findWordCuts } from './findWordCuts.ts';
import { pauseCuts, without } from './pauses.ts';
import { firstFrom, snapCutToGaps, spansIn } from './snapCut.ts';

export interface PlanParts {
  /** In the order in which they are said. */
  words: readonly RecordedWord[];
  duration: Seconds;
  style: string;
  silence?: string;
  fillers?: string;
  laughs?: readonly RecordingSpan[];
  /** Long stretches in which nobody says a word. */
  silences?: readonly RecordingSpan[];
  /** Everywhere that the sound is quiet, in order; without them cuts are made at the edges of words. */
  gaps?: readonly RecordingSpan[];
  /** What every picture covers. */
  covered?: RecordingSpan;
  /** Talk about the recording itself. */
  production?: readonly RecordingSpan[];
}

/** What is left between two cuts is seen as a flicker when it is shorter. */
const shortestKept: Seconds = 0.12;
const shortestUncovered: Seconds = 0.05;
/** A cut leaves this much of the silence before the next word, for its first sound. */
const onset: Seconds = 0.04;

export function fillerSettingOf(value: unknown): EpisodeSettings['fillers'] {
  return typeof value === 'string' && Object.hasOwn(fillerSettings, value)
    ? (value as EpisodeSettings['fillers'])
    : usualSettings.fillers;
}

/** What of a recording is kept, what goes and why, and what stays in the picture without its sound. */
export function planCuts({
  words,
  duration,
  style,
  silence = usualSettings.silence,
  fillers: asked,
  laughs = [],
  silences = [],
  gaps = [],
  covered = { start: 0, end: duration },
  production = [],
}: PlanParts): CutPlan {
  const fillers = fillerSettingOf(asked);
  const isProduction = (span: Span) => production.some(({ start, end }) => span.start < end && span.end > start);
  const found = fillers === 'off' ? [] : findWordCuts(words);
  const isMuted = ({ why }: PlannedCut) => fillers === 'mute' && why !== 'restart';
  const snapped = found.map((cut) => snapCutToGaps(cut, words, gaps));

  const uncovered = without({ start: 0, end: duration }, [covered])
    .filter(({ start, end }) => end - start >= shortestUncovered)
    .map((span): PlannedCut => ({ ...span, why: 'uncovered' }));
  const cuts = [
    ...snapped.filter((cut) => !isMuted(cut)).map((cut) => withOnePause(cut, words)),
    ...pauseCuts(silences, silenceSettingOf(silence) ?? {}, { laughs, covered }),
    ...uncovered,
  ]
    .filter((cut) => !isProduction(cut))
    .concat(production.map((span) => productionCut(span, words)))
    .toSorted((a, b) => a.start - b.start);
  const closed = withoutFlicker(cuts, words);
  return {
    schema: 1,
    style,
    silence,
    fillers,
    keep: without({ start: 0, end: duration }, closed).map(({ start, end }) => ({
      start: roundTime(start),
      end: roundTime(end),
    })),
    cuts: closed,
    mutes: snapped.filter((cut) => isMuted(cut) && !isProduction(cut)).filter((cut) => isHeardAlone(cut, words)),
  };
}

/** The silences before and behind an um are one pause without it: the shorter one goes along. */
function withOnePause(cut: PlannedCut, words: readonly RecordedWord[]): PlannedCut {
  const first = firstFrom(words, cut.start);
  const before = Math.max(0, ...words.slice(Math.max(0, first - 8), first).map(({ end }) => end));
  const next = words[firstFrom(words, cut.end - SNAP_S)]?.start;
  if (next === undefined) return cut;
  const spare = Math.min(cut.start - before, next - cut.end) - onset;
  return spare > 0 ? { ...cut, end: roundTime(cut.end + spare) } : cut;
}

function productionCut({ start, end }: RecordingSpan, words: readonly RecordedWord[]): PlannedCut {
  const said = spansIn(words, { start, end }).filter(
    (word) => (word.start + word.end) / 2 > start && word.end <= end + SNAP_S,
  );
  return { ...(said.length > 0 ? cutOf(said, 'production') : { why: 'production' as const }), start, end };
}

function withoutFlicker(cuts: readonly PlannedCut[], words: readonly RecordedWord[]): PlannedCut[] {
  return cuts.map((cut, at) => {
    const next = cuts[at + 1];
    const room = next ? next.start - cut.end : 0;
    const isFlicker =
      next && room > 0 && room < shortestKept && spansIn(words, { start: cut.end, end: next.start }).length === 0;
    return isFlicker ? { ...cut, end: next.start } : cut;
  });
}

/** To silence a stretch silences everybody in it. */
const isHeardAlone = (mute: PlannedCut, words: readonly RecordedWord[]): boolean =>
  spansIn(words, { start: mute.start + SNAP_S, end: mute.end - SNAP_S }).every(({ id = '' }) => mute.ids?.includes(id));
