import type { PlaybackHealth, PreviewCopies, PreviewFacts } from '@vantora/studio-contracts/preview/health.ts';
import type { Player } from '../player.ts';
import type { FrameCost } from './frameCost.ts';

/** A picture that has not come by then does not count as one that came. Milliseconds. */
const LATE = 3_000;

/** All that was measured while one film was open. Times in milliseconds. */
export interface Visit {
  seeks: { latencies: number[]; late: number; pending: number[] };
  starts: { count: number; latencies: number[]; cancelled: number; noFrame: number };
  readings: { health: PlaybackHealth; isStepped: boolean }[];
  firstChoppy?: { health: PlaybackHealth; cost: FrameCost; facts?: PreviewFacts };
  stalls: { episodes: number; milliseconds: number };
  copies: PreviewCopies & { milliseconds: number };
  isStepDownDeclined: boolean;
}

interface VisitParts {
  player: Pick<Player, 'store' | 'on' | 'onSeek' | 'link'>;
  costOf: (seconds: number) => FrameCost;
  /** Once: the first choppy stretch, and what the film held then. */
  onChoppy: (choppy: Required<NonNullable<Visit['firstChoppy']>>) => void;
  now?: () => number;
}

export function measureVisit({ player, costOf, onChoppy, now = () => performance.now() }: VisitParts) {
  const visit: Visit = {
    seeks: { latencies: [], late: 0, pending: [] },
    starts: { count: 0, latencies: [], cancelled: 0, noFrame: 0 },
    readings: [],
    stalls: { episodes: 0, milliseconds: 0 },
    copies: { making: 0, ready: 0, failed: 0, milliseconds: 0 },
    isStepDownDeclined: false,
  };
  const { seeks, starts, stalls } = visit;
  let copyingAt = 0;
  let stalledAt: number | undefined;
  /** A film that was just started or sought stands still for a moment, and that is no stall. */
  let hasMoved = false;
  let startedAt: number | undefined;

  /** Those that a later seek overtook are over with its picture too. */
  function presented() {
    for (const took of seeks.pending.splice(0).map((at) => Math.round(now() - at))) {
      if (took > LATE) seeks.late += 1;
      else seeks.latencies.push(took);
    }
  }
  function moved() {
    hasMoved = true;
    if (startedAt === undefined) return;
    const took = Math.round(now() - startedAt);
    startedAt = undefined;
    if (took > LATE) starts.noFrame += 1;
    else starts.latencies.push(took);
  }

  const stops = [
    player.onSeek(() => {
      hasMoved = false;
      if (player.store.getState().at === 'painted') seeks.pending.push(now());
    }),
    player.on('seeked', presented),
    player.on('state', ({ isPlaying }) => {
      if (!isPlaying) return;
      // A film that plays on tells of no single picture.
      seeks.pending.length = 0;
      if (!player.store.getState().waiting) moved();
    }),
    player.store.subscribe((state, before) => {
      if (state.playing !== before.playing) {
        if (startedAt !== undefined) starts.cancelled += 1;
        startedAt = state.playing ? now() : undefined;
        if (state.playing) starts.count += 1;
        hasMoved = false;
      }
      if (state.waiting && !before.waiting && hasMoved) [stalls.episodes, stalledAt] = [stalls.episodes + 1, now()];
      if (!state.waiting && stalledAt !== undefined) {
        stalls.milliseconds += Math.round(now() - stalledAt);
        stalledAt = undefined;
      }
      if (before.qualityBy === 'app' && state.qualityBy === 'person' && state.quality === 1)
        visit.isStepDownDeclined = true;
    }),
    player.on('preview-copies', ({ copies }) => {
      if (visit.copies.making === 0) copyingAt = now();
      else if (copies.making === 0) visit.copies.milliseconds += Math.round(now() - copyingAt);
      Object.assign(visit.copies, copies);
    }),
    player.on('preview-health', ({ health }) => {
      const { quality, qualityBy } = player.store.getState();
      visit.readings.push({ health, isStepped: qualityBy === 'app' && quality < 1 && visit.copies.making === 0 });
      const isFirstChoppy = health.choppy && !visit.firstChoppy;
      if (isFirstChoppy) visit.firstChoppy = { health, cost: costOf(health.seconds) };
      // Counting what a film holds takes its time: not with every stretch.
      if (isFirstChoppy) player.link()?.send('request-preview-facts', {});
    }),
    player.on('preview-facts', ({ facts }) => {
      if (visit.firstChoppy && !visit.firstChoppy.facts) onChoppy(Object.assign(visit.firstChoppy, { facts }));
    }),
  ];

  /** Answers the visit as it has ended. */
  return (): Visit => {
    for (const stop of stops) stop();
    seeks.late += seeks.pending.splice(0).filter((at) => now() - at > LATE).length;
    return visit;
  };
}
