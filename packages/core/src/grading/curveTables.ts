/** Curves through points as tables. Between the points they never go past them (monotone cubic pieces). */
import { CURVE_POINT_LIMIT } from './gradingKeys.data.ts';

type Point = readonly [input: number, output: number];
const usualSize = 256;

/** Entry i is the curve at i / (size - 1), from 0 to 1. */
export function colorCurveLut(points: readonly Point[], size = usualSize): Float32Array {
  if (points.length > CURVE_POINT_LIMIT)
    throw new RangeError(`A color curve supports at most ${CURVE_POINT_LIMIT} points`);
  if (points.some(([input]) => input < 0 || input > 1))
    throw new RangeError('Color curve inputs must be between 0 and 1');
  // Must run before the endpoints are read: it throws for fewer than two points, so the first and
  // the last exist below.
  const curve = curveThrough(points, size);
  if (points[0]![0] !== 0 || points.at(-1)![0] !== 1)
    throw new RangeError('Color curves must include input endpoints 0 and 1');
  return Float32Array.from({ length: size }, (_, index) => clamp(curve(index / (size - 1)), 0, 1));
}

/** Entry i is the curve at i / size of a turn: the table goes round without saying its start twice. */
export function hueCurveLut(points: readonly Point[], min: number, max: number, size = usualSize): Float32Array {
  if (points.length < 3) throw new RangeError('A hue curve requires at least three points');
  if (points.length > CURVE_POINT_LIMIT)
    throw new RangeError(`A hue curve supports at most ${CURVE_POINT_LIMIT} points`);
  // Hue points may come in any order, unlike those of a color curve. The sorted list is a copy, so
  // the caller's stays as it was.
  const sorted = points.toSorted(([a], [b]) => a - b);
  if (sorted.some(([hue]) => hue < 0 || hue >= 360))
    throw new RangeError('Hue curve inputs must be from 0 up to 360 degrees');
  if (sorted.some(([hue], index) => hue === sorted[index - 1]?.[0]))
    throw new RangeError('Hue curve inputs must be unique');
  const turned = (turn: number, part: readonly Point[]) => part.map(([hue, value]): Point => [hue + turn, value]);
  // Repeats the last two points one turn earlier and the first two one turn later: 10, 120, 300
  // becomes -240, -60, 10, 120, 300, 370, 480. Two on each side keep the special tangents of the
  // ends out of the pieces between 0 and 360, so the curve meets itself smoothly.
  const curve = curveThrough([...turned(-360, sorted.slice(-2)), ...sorted, ...turned(360, sorted.slice(0, 2))], size);
  return Float32Array.from({ length: size }, (_, index) => clamp(curve((index / size) * 360), min, max));
}

/** The table's value at a place from 0 to 1. */
export function sampleTable(table: Float32Array, place: number): number {
  // With 256 entries, place 0.5 is 127.5, halfway between entries 127 and 128.
  const at = clamp(place, 0, 1) * (table.length - 1);
  const below = Math.floor(at);
  const above = Math.min(below + 1, table.length - 1);
  return table[below]! + (table[above]! - table[below]!) * (at - below);
}

/** The same for a table that goes round. */
export function sampleTurn(table: Float32Array, degrees: number): number {
  const at = (degrees / 360) * table.length;
  const below = Math.floor(at);
  // In JavaScript the remainder keeps the sign, so the length is added and the remainder taken
  // again. In a table of 256, -45 degrees gives -32 and so entry 224, the one for 315 degrees.
  const [from, to] = [below, below + 1].map((index) => table[((index % table.length) + table.length) % table.length]!);
  return from! + (to! - from!) * (at - below);
}

/** The curve itself, for inputs of any range. */
export function curveThrough(points: readonly Point[], size = usualSize): (input: number) => number {
  if (points.length < 2) throw new RangeError('A color curve requires at least two points');
  if (points.some((point) => !point.every(Number.isFinite))) throw new TypeError('Color curve points must be finite');
  // Strict order keeps each width above zero; the slopes divide by it.
  if (points.some(([input], index) => index > 0 && input <= points[index - 1]![0]))
    throw new RangeError('Color curve inputs must be strictly increasing');
  // The curve itself makes no use of `size`; it is checked here for both table builders, before
  // they divide by it.
  if (!Number.isInteger(size) || size < 2) throw new RangeError('Curve LUT size must be at least 2');

  // After slice(1), `index` names the point before the current one, so entry i belongs to the
  // piece from point i to point i + 1.
  const widths = points.slice(1).map(([input], index) => input - points[index]![0]);
  const slopes = points.slice(1).map(([, output], index) => (output - points[index]![1]) / widths[index]!);
  const tangents = tangentsOf(widths, slopes);
  return (input) => {
    const after = points.findIndex(([start]) => start > input);
    // The piece begins one point before the first that lies beyond the input. Inputs outside the
    // points get the first or last piece with t held at 0 or 1, so the curve runs on flat there.
    const piece = clamp((after === -1 ? points.length : after) - 1, 0, widths.length - 1);
    const width = widths[piece]!;
    const t = clamp((input - points[piece]![0]) / width, 0, 1);
    const [from, to] = [points[piece]![1], points[piece + 1]![1]];
    // The cubic Hermite form: t runs from 0 to 1 within the piece, so the tangents, which are per
    // unit of input, are multiplied by its width.
    return (
      from * (1 + 2 * t) * (1 - t) ** 2 +
      tangents[piece]! * width * t * (1 - t) ** 2 +
      to * t * t * (3 - 2 * t) +
      tangents[piece + 1]! * width * t * t * (t - 1)
    );
  };
}

function tangentsOf(widths: readonly number[], slopes: readonly number[]): number[] {
  // Two points make a straight line.
  if (slopes.length === 1) return [slopes[0]!, slopes[0]!];
  const inner = slopes.slice(1).map((slope, index) => {
    const before = slopes[index]!;
    // Where the slopes change sign or one is flat, the point is a peak, a valley or the edge of a
    // plateau; a level tangent keeps the curve from overshooting it.
    if (slope * before <= 0) return 0;
    const [h, hBefore] = [widths[index + 1]!, widths[index]!];
    const [w1, w2] = [2 * h + hBefore, h + 2 * hBefore];
    // A weighted harmonic mean, which leans to the flatter side: with equal widths, slopes 1 and 3
    // give 6 / (3 + 1) = 1.5, not 2.
    return (w1 + w2) / (w1 / before + w2 / slope);
  });
  const last = slopes.length - 1;
  return [
    endTangent(widths[0]!, widths[1]!, slopes[0]!, slopes[1]!),
    ...inner,
    endTangent(widths[last]!, widths[last - 1]!, slopes[last]!, slopes[last - 1]!),
  ];
}

/**
 * Estimates the slope at an end from its two nearest pieces, then limits it so that the curve
 * stays monotone. With equal widths, slopes 1 and -5 give 4, which is cut to 3; slopes 1 and 3
 * give 0.
 */
function endTangent(width: number, nextWidth: number, slope: number, nextSlope: number): number {
  const tangent = ((2 * width + nextWidth) * slope - width * nextSlope) / (width + nextWidth);
  if (tangent * slope <= 0) return 0;
  return slope * nextSlope <= 0 && Math.abs(tangent) > 3 * Math.abs(slope) ? 3 * slope : tangent;
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}
