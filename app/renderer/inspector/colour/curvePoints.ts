import { CURVE_POINT_LIMIT } from '@vantora/core/grading/gradingKeys.data.ts';

export type CurvePoint = [input: number, output: number];

export interface CurveDomain {
  kind: 'rgb' | 'hue';
  min: number;
  max: number;
}

/** Through fewer points no line runs around a circle. */
export const FEWEST_HUES = 3;

const turned = (hue: number) => ((hue % 360) + 360) % 360;

/** The curve with one more point, and which one that is. Nothing where it has as many as it can hold. */
export function addCurvePoint(points: readonly CurvePoint[], input: number, output: number, domain: CurveDomain) {
  if (points.length >= CURVE_POINT_LIMIT) return undefined;
  const value = Math.min(domain.max, Math.max(domain.min, output));
  const made: CurvePoint = [input, value];
  const others: readonly CurvePoint[] =
    domain.kind === 'hue' && points.length < FEWEST_HUES
      ? [
          [turned(input + 120), 0],
          [turned(input + 240), 0],
        ]
      : points.filter(([at]) => at !== input);
  const next = [...others, made].toSorted(([one], [other]) => one - other);
  return { points: next, selected: next.indexOf(made) };
}
