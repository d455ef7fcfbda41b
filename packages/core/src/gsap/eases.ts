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

/** The path of a curve ease that moves like a weight on a spring, from (0, 0) to (1, 1). */
export function springEasePath(mass: number, stiffness: number, damping: number, samples = 120): string {
  const frequency = Math.sqrt(stiffness / mass);
  const ratio = damping / (2 * Math.sqrt(stiffness * mass));
  const root = Math.sqrt(Math.abs(ratio ** 2 - 1));
  const settled = ratio < 1 ? 5 / (ratio * frequency) : 4 / Math.max(ratio * frequency - frequency * root, 0.01);
  const span = Math.max(1, Math.min(settled, 10));

  const placeAt = (time: number) => {
    if (ratio < 1) {
      const damped = frequency * root;
      const swing = Math.cos(damped * time) + ((ratio * frequency) / damped) * Math.sin(damped * time);
      return 1 - Math.exp(-ratio * frequency * time) * swing;
    }
    if (ratio === 1) return 1 - (1 + frequency * time) * Math.exp(-frequency * time);
    const [slow, fast] = [-frequency * (ratio - root), -frequency * (ratio + root)];
    return 1 + (slow * Math.exp(fast * time) - fast * Math.exp(slow * time)) / (fast - slow);
  };
  const points = Array.from({ length: samples }, (_, index) => {
    const part = (index + 1) / samples;
    return index === samples - 1 ? '1,1' : `${part.toFixed(4)},${placeAt(part * span).toFixed(4)}`;
  });
  return `M0,0 L${points.join(' ')}`;
}
