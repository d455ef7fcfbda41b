import type { PlaybackHealth } from '@vantora/studio-contracts/preview/health.ts';
import { percentile } from './health/percentile.ts';

export type QualityLevel = 1 | 0.5 | 0.25;

export const PREVIEW_QUALITY_LEVELS: { level: QualityLevel; label: string }[] = [
  { level: 1, label: 'Full' },
  { level: 0.5, label: 'Half' },
  { level: 0.25, label: 'Quarter' },
];

const place = 'vna-preview-quality';

/** The level that the person has chosen on this computer, if any. */
export function storedQuality(): QualityLevel | null {
  const level = Number(localStorage.getItem(place));
  return PREVIEW_QUALITY_LEVELS.find((one) => one.level === level)?.level ?? null;
}

/** Null: the person leaves it to the app. */
export function storeQuality(level: QualityLevel | null): void {
  if (level) localStorage.setItem(place, String(level));
  else localStorage.removeItem(place);
}

/** A single choppy stretch may have come from another program. */
const CHOPPY_READINGS = 2;
/** A lower level that brings less than this is not worth its look. Share of the frames a second. */
const LEAST_LIFT = 0.1;

/**
 * Decides from how smoothly the film plays whether the preview should be lighter. Answers the level to go to; a step that
 * has not helped is taken back, and no other is tried.
 */
export function createStepDown() {
  let rates: number[] = [];
  let choppy = 0;
  let before: { level: QualityLevel; rate: number } | undefined;
  let isInVain = false;

  return (health: Pick<PlaybackHealth, 'fps' | 'choppy'>, level: QualityLevel): QualityLevel | undefined => {
    rates.push(health.fps);
    choppy = health.choppy ? choppy + 1 : 0;
    if (isInVain || choppy < CHOPPY_READINGS) return undefined;
    const rate = percentile(rates.slice(-CHOPPY_READINGS), 0.5)!;
    [rates, choppy] = [[], 0];
    if (before && rate < before.rate * (1 + LEAST_LIFT)) {
      isInVain = true;
      return before.level;
    }
    const next = PREVIEW_QUALITY_LEVELS.find((one) => one.level < level)?.level;
    if (next) before = { level, rate };
    return next;
  };
}
