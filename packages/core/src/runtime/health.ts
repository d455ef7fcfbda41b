import type { PlaybackHealth } from '@vantora/studio-contracts/preview/health.ts';
import { realTime } from './realTime.ts';

/** Milliseconds: thirty frames a second. */
const SLOWEST_PACE = 34;

/** Counts how smoothly a stretch played. */
export function createHealth() {
  let gaps: number[] = [];
  let steps: number[] = [];
  let waited = 0;
  let previous = 0;
  let began = 0;

  return {
    begin(now: number) {
      gaps = [];
      steps = [];
      waited = 0;
      previous = began = now;
    },
    /** Answers how long the stretch is by now. */
    frame(now: number, waiting: boolean): number {
      const gap = now - previous;
      previous = now;
      gaps.push(gap);
      if (waiting) waited += gap;
      return now - began;
    },
    /** The film has been put to the moment of the frame that began last. */
    drawn: () => void steps.push(realTime.now() - previous),
    /** Nothing for a stretch too short to judge. */
    reading(clockSource: 'audio' | 'monotonic'): PlaybackHealth | undefined {
      const total = gaps.reduce((sum, gap) => sum + gap, 0);
      if (total < 1_000) return undefined;
      const sorted = gaps.toSorted((one, other) => one - other);
      const share = (part: number) => sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * part))]!;
      // The screen's own pace, or that of a film where all frames are late; a gap of two or more has dropped some.
      const pace = Math.min(SLOWEST_PACE, Math.max(4, share(0.25)));
      const dropped = gaps.reduce((sum, gap) => sum + Math.max(0, Math.round(gap / pace) - 1), 0);
      const droppedShare = dropped / (gaps.length + dropped);
      return {
        droppedShare,
        seconds: total / 1000,
        choppy: droppedShare > 0.2 || waited / total > 0.1,
        fps: (gaps.length / total) * 1000,
        worstFrameMs: sorted.at(-1)!,
        waitingShare: waited / total,
        gapP50Ms: share(0.5),
        gapP95Ms: share(0.95),
        clockSource,
        steps: {
          p90Ms: steps.toSorted((one, other) => one - other)[Math.floor(steps.length * 0.9)] ?? 0,
          over16: steps.filter((took) => took > 16).length,
          over33: steps.filter((took) => took > 33).length,
        },
      };
    },
  };
}
