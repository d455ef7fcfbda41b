import { clamp } from '@vantora/core/grading/curveTables.ts';
import { createGrader, type Grader, lumaOf } from '@vantora/core/grading/gradeColor.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { type GradeControls, gradeControls } from '@vantora/studio-contracts/podcast/grade.ts';
import { colorAt, each, meanOf, quantiles } from './pictures.ts';
import { skinIn } from './skinAndWhite.ts';

/** What a picture is measured by; all from 0 to 1. */
interface ColourStatistics {
  p1: number;
  p50: number;
  p99: number;
  satMean: number;
  neuRB: number;
  neuGmid: number;
  /** Of skin, where there is any. */
  skinL?: number;
  skinRG?: number;
  skinGB?: number;
}

/** `side`: only what falls short of the target counts in full, or only what goes beyond. */
const targets: Record<keyof ColourStatistics, { to: number; weight: number; side?: 'short' | 'beyond' }> = {
  p1: { to: 0.04, weight: 3, side: 'beyond' },
  p50: { to: 0.42, weight: 1 },
  p99: { to: 0.93, weight: 2, side: 'short' },
  satMean: { to: 0.16, weight: 1.5, side: 'short' },
  neuRB: { to: 0.01, weight: 12 },
  neuGmid: { to: 0, weight: 12 },
  skinL: { to: 0.58, weight: 3, side: 'short' },
  skinRG: { to: 0.13, weight: 3, side: 'short' },
  skinGB: { to: 0.08, weight: 3, side: 'short' },
};
/** How much the other side counts. */
const otherSide = 0.2;
const [clipWeight, mayClip, pull] = [8, 0.01, 0.06];
/** Every number is rounded alike, so that one picture always has the same ones. */
const rounded = (value: number) => Math.round(value * 10_000) / 10_000;

function statisticsOf(pixels: Float32Array): ColourStatistics {
  const [p1, p50, p99] = quantiles(each(pixels, lumaOf), [0.01, 0.5, 0.995]) as [number, number, number];
  const spread = each(pixels, (color) => Math.max(...color) - Math.min(...color));
  const neutral: number[] = [];
  for (let at = 0; at < spread.length; at += 1) {
    const color = colorAt(pixels, at);
    const luma = lumaOf(color);
    if (spread[at]! < 0.06 && luma > 0.3 && luma < 0.8) neutral.push(...color);
  }
  const [nr, ng, nb] = meanOf(Float32Array.from(neutral)) ?? [0, 0, 0];
  const skin = meanOf(skinIn(pixels));
  const all = {
    ...{ p1, p50, p99, neuRB: nr - nb, neuGmid: ng - (nr + nb) / 2 },
    satMean: spread.reduce((sum, value) => sum + value, 0) / Math.max(1, spread.length),
    ...(skin && { skinL: lumaOf(skin), skinRG: skin[0] - skin[1], skinGB: skin[1] - skin[2] }),
  };
  return Object.fromEntries(Object.entries(all).map(([name, value]) => [name, rounded(value)])) as typeof all;
}

const clippedIn = (pixels: Float32Array): number => {
  const ends = each(pixels, (color) => Number(Math.max(...color) >= 0.99) + Number(Math.max(...color) <= 0.01));
  return ends.reduce((sum, value) => sum + value, 0) / Math.max(1, ends.length);
};

/** Lower is better. */
function scoreOf(pixels: Float32Array, grade: Grader, clippedBefore: number, strength: number): number {
  const after = new Float32Array(pixels.length);
  for (let at = 0; at < pixels.length / 3; at += 1)
    after.set(
      grade(colorAt(pixels, at)).map((value) => clamp(value, 0, 1)),
      at * 3,
    );
  let score = clipWeight * Math.max(0, clippedIn(after) - clippedBefore - mayClip) + pull * strength;
  for (const [name, value] of Object.entries(statisticsOf(after)) as [keyof ColourStatistics, number][]) {
    const { side, to, weight } = targets[name];
    const counts = side === undefined || (side === 'short' ? value < to : value > to);
    score += weight * (value - to) ** 2 * (counts ? 1 : otherSide);
  }
  return score;
}

/** Of these a picture is made up well enough to try two hundred grades on. */
export const triedPixels = 1500;

/** Controls that would make a camera's pictures look better still: a proposal, for whoever grades by hand. */
export function suggestControls(pixels: Float32Array, present: GradeControls): GradeControls {
  const before = clippedIn(pixels);
  const score = (controls: GradeControls) => {
    const away = gradeControls.reduce((sum, key) => sum + ((controls[key] ?? 0) - (present[key] ?? 0)) ** 2, 0);
    return scoreOf(pixels, createGrader(normalizeVnaColorGrading({ adjust: controls })!), before, away);
  };
  let best = { controls: present, score: score(present) };
  for (const step of [0.2, 0.1, 0.05])
    for (const key of gradeControls)
      for (const way of [step, -step]) {
        const controls = { ...best.controls, [key]: rounded(clamp((best.controls[key] ?? 0) + way, -1, 1)) };
        const tried = score(controls);
        if (tried < best.score - 1e-5) best = { controls, score: tried };
      }
  return best.controls;
}
