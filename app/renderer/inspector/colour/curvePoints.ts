import { CURVE_POINT_LIMIT } from '@vantora/core/grading/gradingKeys.data.ts';

type Point = readonly [input: number, output: number];

interface CurveDomain {
  kind: 'rgb' | 'hue';
  min: number;
  max: number;
}

const turned = (hue: number) => ((hue % 360) + 360) % 360;

/** The curve with one more point, and which one that is. Nothing where it has as many as it can hold. */
export function addCurvePoint(points: readonly Point[], input: number, output: number, domain: CurveDomain) {
  if (points.length >= CURVE_POINT_LIMIT) return undefined;
  const value = Math.min(domain.max, Math.max(domain.min, output));
  const made: Point = [input, value];
  // Through fewer than three points no line runs around a circle.
  const others: readonly Point[] =
    domain.kind === 'hue' && points.length < 3
      ? [
          [turned(input + 120), 0],
          [turned(input + 240), 0],
        ]
      : points.filter(([at]) => at !== input);
  const next = [...others, made].toSorted(([one], [other]) => one - other);
  return { points: next.map(([at, to]): [number, number] => [at, to]), selected: next.indexOf(made) };
}
