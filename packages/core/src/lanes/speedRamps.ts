/** Ready shapes for the lane of a clip's speed. */
import { parseAutomationFile, readLanes } from './automation.ts';
import { sourceTimeAt } from './rateLane.ts';

/** Speeds at even steps through the clip, relative to one another. */
export const SPEED_RAMPS = {
  'speed-up': { label: 'Speed up', speeds: [1, 4] },
  'slow-down': { label: 'Slow down', speeds: [4, 1] },
  'slow-middle': { label: 'Slow middle', speeds: [4, 1, 4] },
  'fast-middle': { label: 'Fast middle', speeds: [1, 4, 1] },
} as const;

const round = (value: number) => Math.round(value * 1000) / 1000;

/**
 * The lanes of a clip with this ramp, or none, in place of the one it had; null where no lane is left. The ramp plays as
 * much of the file as the steady speed would.
 */
export function withSpeedRamp(
  automation: string | null,
  ramp: keyof typeof SPEED_RAMPS | null,
  { duration, rate }: { duration: number; rate: number },
): string | null {
  const lanes = (automation === null ? [] : parseAutomationFile(automation).lanes).filter(
    ({ target }) => target !== 'rate',
  );
  if (ramp !== null) {
    const points = SPEED_RAMPS[ramp].speeds.map((v, at, all) => ({ t: round((duration * at) / (all.length - 1)), v }));
    const factor = (duration * rate) / sourceTimeAt({ points }, duration);
    lanes.push({ target: 'rate', points: points.map(({ t, v }) => ({ t, v: round(v * factor) })) });
  }
  return lanes.length > 0 ? JSON.stringify({ version: 1, lanes }) : null;
}

/** The id of a clip's ramp; "custom" for a lane of another shape, undefined for a steady speed. */
export function speedRampOf(automation: string | undefined): string | undefined {
  const lane = readLanes(automation).find(({ target }) => target === 'rate');
  const [first] = lane?.points ?? [];
  if (!lane || !first) return undefined;
  const { points } = lane;
  const fits = (speeds: readonly number[]) =>
    speeds.length === points.length &&
    speeds.every((v, at) => Math.abs(points[at]!.v / first.v - v / speeds[0]!) < 0.02);
  return Object.entries(SPEED_RAMPS).find(([, { speeds }]) => fits(speeds))?.[0] ?? 'custom';
}
