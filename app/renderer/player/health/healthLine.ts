/*
 * Condenses the measurements of one visit into a single line of text parted by colons. Medians
 * over all readings stand beside values from the first choppy one, so that a poor stretch can be
 * read together with the film's contents and the costs at that time. Each value is cleaned and cut
 * to 20 characters at the end, so no text can add a field of its own.
 */
import type { PlaybackHealth } from '@vantora/studio-contracts/preview/health.ts';
import type { PlayerState } from '../playerState.ts';
import { PREVIEW_QUALITY_LEVELS } from '../previewQuality.ts';
import { percentile } from './percentile.ts';
import type { Visit } from './visit.ts';

type Field = number | string | undefined;

/** A start that shows its picture by then is not felt. Milliseconds. */
const PROMPT_START = 150;

/**
 * Undefined passes through and ends as an empty field, which keeps "not measured" apart from 0. A
 * share of 0.1 times 100 gives 10.
 */
const whole = (value: number | undefined, times = 1) => (value === undefined ? undefined : Math.round(value * times));

/** One visit as a usage line of 57 fields, whose order is fixed; null for one in which nothing was played or sought. */
export function healthLine(
  visit: Visit,
  { quality, qualityBy }: Pick<PlayerState, 'quality' | 'qualityBy'>,
): string | null {
  const { seeks, starts, readings, firstChoppy, stalls, copies } = visit;
  // Taken from the latest reading, not as a median: it tells the setting at the end of the visit.
  const motionBlur = readings.at(-1)?.health.motionBlur;
  // Late seeks count here although they have no latency, so a visit whose only seek never showed
  // still gets its line.
  if (seeks.latencies.length + seeks.late + starts.count + readings.length === 0) return null;
  // Readings that lack the value are dropped before the median, not counted as 0.
  const middle = (read: (health: PlaybackHealth) => number | undefined, times = 1) =>
    whole(
      percentile(
        readings.flatMap(({ health }) => read(health) ?? []),
        0.5,
      ),
      times,
    );
  const choppyOf = (some: Visit['readings']) => some.filter(({ health }) => health.choppy).length;
  const stepped = readings.filter(({ isStepped }) => isStepped);
  // A visit without a choppy reading leaves all these undefined. The nine fields in `paired` must
  // then still be there, empty, or everything after them would move up.
  const { health, cost, facts } = firstChoppy ?? {};
  const { videos = [], counts } = facts ?? {};
  const paired: Field[] = facts
    ? [
        whole(health?.skippedShare, 100),
        whole(health?.waitingShare, 100),
        facts.sceneCount,
        facts.mountedElementCount,
        whole(facts.durationSeconds),
        videos.reduce((sum, { count }) => sum + count, 0),
        Math.max(0, ...videos.map(({ height }) => height)),
        facts.lighterAt?.length ?? 0,
        Number(facts.copiesReady),
      ]
    : Array.from({ length: 9 });
  // The limit itself is prompt: 150 counts, 151 does not.
  const prompt = starts.latencies.filter((took) => took <= PROMPT_START);

  // The groups are only for reading: flattening leaves the position as a value's sole name. A
  // group must therefore keep its length whatever was measured, and a field put in the middle
  // would shift all later ones. The name comes first, so the seek count is part 1, late seeks are
  // part 38 and the last field is part 57.
  const fields: Field[][] = [
    [seeks.latencies.length, percentile(seeks.latencies, 0.5), percentile(seeks.latencies, 0.9)],
    [readings.length, middle(({ fps }) => fps), middle(({ droppedShare }) => droppedShare, 100), choppyOf(readings)],
    [PREVIEW_QUALITY_LEVELS.find(({ level }) => level === quality)?.label, qualityBy ?? 'default'],
    [cost?.filmScriptPct, cost?.appScriptPct, cost?.renderPct],
    paired,
    [counts?.canvases, counts?.svgs, counts?.filtered, counts?.tweens],
    [middle(({ gapP50Ms }) => gapP50Ms), middle(({ gapP95Ms }) => gapP95Ms)],
    [middle(({ skippedShare }) => skippedShare, 100), middle(({ waitingShare }) => waitingShare, 100)],
    [starts.count, percentile(starts.latencies, 0.5)],
    [starts.latencies.length, prompt.length, starts.cancelled, starts.noFrame].map((count) => count || undefined),
    [(health ?? readings.at(-1)?.health)?.clockSource, middle(({ steps }) => steps?.p90Ms)],
    [seeks.late, stalls.episodes, stalls.milliseconds],
    [copies.making + copies.ready + copies.failed, copies.ready, copies.failed, copies.milliseconds],
    [copies.failed > 0 ? 'load' : undefined, videos[0]?.codec, Number(visit.isStepDownDeclined)],
    [whole(health?.gapP95Ms), whole(health?.steps?.p90Ms), whole(health?.frozenShare, 100)],
    [health?.steps?.over16, health?.steps?.over33],
    [stepped.length, choppyOf(stepped)],
    [motionBlur?.level, motionBlur && (motionBlur.tier ?? 'none'), motionBlur?.tier ? motionBlur.movers : undefined],
  ];
  // Some of the words are the film's own.
  return [
    'playback_health',
    ...fields.flat().map((field) =>
      String(field ?? '')
        .replaceAll(/[^\w.-]/g, '')
        .slice(0, 20),
    ),
  ].join(':');
}
