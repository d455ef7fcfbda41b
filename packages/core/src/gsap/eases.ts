/** Eases that are described by a few numbers and drawn as curves. */

export interface WiggleEase {
  wiggles: number;
  type: (typeof WIGGLE_TYPES)[number];
  /** 0 to 1. */
  amplitude?: number;
}

const WIGGLE_TYPES = ['easeOut', 'easeInOut', 'anticipate', 'uniform'] as const;

/** Reads "wiggle(6, easeOut)" and "wiggle(6, easeOut, 0.4)"; null for every other ease. */
export function parseWiggleEase(ease: string): WiggleEase | null {
  const match = /^\s*wiggle\(\s*(\d+)\s*,\s*(\w+)\s*(?:,\s*([\d.]+)\s*)?\)\s*$/.exec(ease);
  const wiggles = Number(match?.[1]);
  const type = WIGGLE_TYPES.find((known) => known === match?.[2]);
  if (!type || !Number.isSafeInteger(wiggles) || wiggles < 1) return null;
  if (match?.[3] === undefined) return { wiggles, type };
  const amplitude = Number(match[3]);
  return amplitude >= 0 && amplitude <= 1 ? { wiggles, type, amplitude } : null;
}

/** Reads "spring(0.35)": the bounce, from 0 (none) to 1. */
function parseSpringEase(ease: string): { bounce: number } | null {
  const bounce = Number(/^\s*spring\(\s*([\d.]+)\s*\)\s*$/.exec(ease)?.[1]);
  return bounce >= 0 && bounce <= 1 ? { bounce } : null;
}

/** Reads "cubic-bezier(0.2, 0, 0, 1)", as a style sheet would. */
function parseCubicEase(ease: string): [x1: number, y1: number, x2: number, y2: number] | null {
  const parts = /^\s*cubic-bezier\(([^()]+)\)\s*$/.exec(ease)?.[1]?.split(',') ?? [];
  const [x1 = NaN, y1 = NaN, x2 = NaN, y2 = NaN] = parts.map(Number.parseFloat);
  const runsForward = [x1, x2].every((x) => x >= 0 && x <= 1);
  return parts.length === 4 && runsForward && Number.isFinite(y1 + y2) ? [x1, y1, x2, y2] : null;
}

/** From the part of a tween's time that has passed to the part of its way. */
export type EaseCurve = (progress: number) => number;

/** How the eases move that the timeline library does not know by itself; null for every other text. */
export function easeCurveOf(ease: string): EaseCurve | null {
  if (ease.trim() === 'hold') return (progress) => (progress < 1 ? 0 : 1);
  const [spring, wiggle, cubic] = [parseSpringEase(ease), parseWiggleEase(ease), parseCubicEase(ease)];
  if (spring) return springCurve(spring.bounce);
  if (wiggle) return wiggleCurve(wiggle);
  return cubic && cubicCurve(...cubic);
}

/** At the most it goes a fifth too far, and it has come to rest when its time is over. */
function springCurve(bounce: number): EaseCurve {
  const damping = 1 - 0.54 * bounce;
  const placeAt = springMotion(8 / damping, damping);
  return (progress) => (progress >= 1 ? 1 : placeAt(progress) + (1 - placeAt(1)) * progress);
}

/** How far it swings out over its time. */
const WIGGLE_REACH: Record<WiggleEase['type'], EaseCurve> = {
  easeOut: (progress) => 1 - progress ** 2,
  easeInOut: (progress) => Math.sin(Math.PI * progress),
  anticipate: (progress) => -Math.min(1, 0.25 + 3 * progress) * (1 - progress ** 2),
  uniform: () => 1,
};

/** Swings to both sides in turn, once for each wiggle, and ends where it began. */
function wiggleCurve({ wiggles, type, amplitude = 1 }: WiggleEase): EaseCurve {
  return (progress) =>
    progress <= 0 || progress >= 1
      ? 0
      : amplitude * WIGGLE_REACH[type](progress) * Math.sin(Math.PI * wiggles * progress);
}

function cubicCurve(x1: number, y1: number, x2: number, y2: number): EaseCurve {
  const at = (t: number, first: number, second: number) => 3 * t * (1 - t) * ((1 - t) * first + t * second) + t ** 3;
  return (progress) => {
    if (progress <= 0 || progress >= 1) return progress <= 0 ? 0 : 1;
    let [low, high] = [0, 1];
    while (high - low > 1e-7) {
      const middle = (low + high) / 2;
      if (at(middle, x1, x2) < progress) low = middle;
      else high = middle;
    }
    return at(low, y1, y2);
  };
}

/** The path of a curve ease that moves like a weight on a spring, from (0, 0) to (1, 1). */
export function springEasePath(mass: number, stiffness: number, damping: number, samples = 120): string {
  const frequency = Math.sqrt(stiffness / mass);
  const ratio = damping / (2 * Math.sqrt(stiffness * mass));
  const settled =
    ratio < 1 ? 5 / (ratio * frequency) : 4 / Math.max(frequency * (ratio - Math.sqrt(ratio ** 2 - 1)), 0.01);
  const span = Math.max(1, Math.min(settled, 10));
  const placeAt = springMotion(frequency, ratio);
  const points = Array.from({ length: samples }, (_, index) => {
    const part = (index + 1) / samples;
    return index === samples - 1 ? '1,1' : `${part.toFixed(4)},${placeAt(part * span).toFixed(4)}`;
  });
  return `M0,0 L${points.join(' ')}`;
}

/** Where a weight is that was let go at 0 and is drawn to 1. Below a damping `ratio` of 1 it swings. */
function springMotion(frequency: number, ratio: number): (time: number) => number {
  const root = Math.sqrt(Math.abs(ratio ** 2 - 1));
  return (time) => {
    if (ratio < 1) {
      const damped = frequency * root;
      const swing = Math.cos(damped * time) + ((ratio * frequency) / damped) * Math.sin(damped * time);
      return 1 - Math.exp(-ratio * frequency * time) * swing;
    }
    if (ratio === 1) return 1 - (1 + frequency * time) * Math.exp(-frequency * time);
    const [slow, fast] = [-frequency * (ratio - root), -frequency * (ratio + root)];
    return 1 + (slow * Math.exp(fast * time) - fast * Math.exp(slow * time)) / (fast - slow);
  };
}
