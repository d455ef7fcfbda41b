/** The gradients of style sheets as what a person changes in them. */
import { parseCssColor, type Colour } from '@vantora/kit/colour/cssColour.ts';

const KINDS = ['linear', 'radial', 'conic'] as const;
const SIZES = ['closest-side', 'closest-corner', 'farthest-side', 'farthest-corner'] as const;

export interface GradientStop {
  color: string;
  /** Per cent of the way. */
  position: number;
}

/** Each kind has all fields, so that another kind begins with sensible values. */
export interface GradientValue {
  kind: (typeof KINDS)[number];
  repeating: boolean;
  /** Degrees: where a linear one goes, where a conic one begins. */
  angle: number;
  /** Per cent of the box. */
  centerX: number;
  centerY: number;
  shape: 'circle' | 'ellipse';
  radialSize: (typeof SIZES)[number];
  stops: GradientStop[];
}

const SIDES: Readonly<Record<string, number>> = {
  'to top': 0,
  'to top right': 45,
  'to right top': 45,
  'to right': 90,
  'to bottom right': 135,
  'to right bottom': 135,
  'to bottom': 180,
  'to bottom left': 225,
  'to left bottom': 225,
  'to left': 270,
  'to top left': 315,
  'to left top': 315,
};
const UNITS: Readonly<Record<string, number>> = { deg: 1, grad: 0.9, turn: 360, rad: 180 / Math.PI };

const rounded = (value: number) => Math.round(value * 100) / 100;
const clamped = (value: number) => Math.min(100, Math.max(0, value));

/** Null for all that is not one gradient. */
export function parseGradient(text: string | undefined): GradientValue | null {
  const [, repeats, kind, inside] =
    /^(repeating-)?(linear|radial|conic)-gradient\(([\s\S]*)\)$/i.exec(text?.trim() ?? '') ?? [];
  if (!kind || inside === undefined || isSeveral(inside)) return null;
  const parts = splitOutside(inside, ',');
  const usual = {
    kind: kind.toLowerCase() as GradientValue['kind'],
    repeating: repeats !== undefined,
    angle: kind.toLowerCase() === 'conic' ? 0 : 180,
    centerX: 50,
    centerY: 50,
    shape: 'ellipse',
    radialSize: 'farthest-corner',
  } as const;
  const [first = ''] = parts;
  const words = first.toLowerCase().split(/\s+/);
  const clause = readClause(usual.kind, words);
  return { ...usual, ...clause, stops: normalizeGradientStops((clause ? parts.slice(1) : parts).map(readStop)) };
}

/** Pictures that lie over one another: the first one's bracket is closed before the end. */
function isSeveral(inside: string): boolean {
  let depth = 0;
  for (const letter of inside) {
    depth += letter === '(' ? 1 : letter === ')' ? -1 : 0;
    if (depth < 0) return true;
  }
  return false;
}

/** What stands before the stops; null where they come first. */
function readClause(kind: GradientValue['kind'], words: readonly string[]): Partial<GradientValue> | null {
  if (kind === 'linear') {
    const angle = SIDES[words.join(' ')] ?? readAngle(words[0]);
    return angle === null ? null : { angle };
  }
  const isClause = words.some((word) =>
    kind === 'conic' ? word === 'from' || word === 'at' : /^(?:at|circle|ellipse|(?:closest|farthest)-.*)$/.test(word),
  );
  if (!isClause) return null;
  const at = words.indexOf('at');
  const [centerX = 50, centerY = 50] = at === -1 ? [] : [words[at + 1], words[at + 2]].map(readPercent);
  if (kind === 'conic') return { angle: readAngle(words[words.indexOf('from') + 1]) ?? 0, centerX, centerY };
  const radialSize = SIZES.find((size) => words.includes(size)) ?? 'farthest-corner';
  return { shape: words.includes('circle') ? 'circle' : 'ellipse', radialSize, centerX, centerY };
}

function readAngle(word: string | undefined): number | null {
  const [, number, unit] = /^([-+]?[\d.]+)(deg|grad|turn|rad)$/.exec(word ?? '') ?? [];
  return number === undefined ? null : rounded(Number(number) * UNITS[unit!]!);
}

const readPercent = (word: string | undefined) => {
  const [, number] = /^([-+]?[\d.]+)%$/.exec(word ?? '') ?? [];
  return number === undefined ? 50 : rounded(Number(number));
};

function readStop(text: string): { color: string; position?: number } {
  const [, color, position] = /^([\s\S]*?)\s+([-+]?[\d.]+)%$/.exec(text) ?? [];
  return color === undefined ? { color: text } : { color, position: Number(position) };
}

/** Stops without a place are spread over the whole way. There are two at least. */
export function normalizeGradientStops(stops: readonly { color: string; position?: number }[]): GradientStop[] {
  if (stops.length === 0)
    return [
      { color: 'rgba(60, 230, 172, 0.18)', position: 0 },
      { color: 'rgba(255, 255, 255, 0.04)', position: 100 },
    ];
  const all =
    stops.length === 1
      ? [
          { color: stops[0]!.color, position: 0 },
          { color: stops[0]!.color, position: 100 },
        ]
      : stops;
  return all.map(({ color, position }, at) => ({
    color,
    position: rounded(clamped(position ?? (at / (all.length - 1)) * 100)),
  }));
}

/** A style sheet takes a stop that lies before the one that is named before it for one at the same place. */
export function inOrder(value: GradientValue, held: number): { value: GradientValue; held: number } {
  const stops = value.stops.toSorted((one, other) => one.position - other.position);
  return { value: { ...value, stops }, held: stops.indexOf(value.stops[held]!) };
}

export function formatGradient({ kind, repeating, angle, centerX, centerY, shape, radialSize, stops }: GradientValue) {
  const center = `${rounded(centerX)}% ${rounded(centerY)}%`;
  const clause = {
    linear: `${rounded(angle)}deg`,
    radial: `${shape} ${radialSize} at ${center}`,
    conic: `from ${rounded(angle)}deg at ${center}`,
  }[kind];
  const ways = stops.map(({ color, position }) => `${color} ${rounded(position)}%`);
  return `${repeating ? 'repeating-' : ''}${kind}-gradient(${[clause, ...ways].join(', ')})`;
}

/** The colour that it has there already, for a stop that is added between two others. */
export function gradientColorAt({ stops }: Pick<GradientValue, 'stops'>, position: number): string {
  const at = clamped(position);
  const sorted = stops.toSorted((one, other) => one.position - other.position);
  const hit = sorted.find((stop) => Math.abs(stop.position - at) <= 0.001);
  const upper = sorted.find((stop) => stop.position > at) ?? sorted.at(-1);
  const lower = sorted.findLast((stop) => stop.position < at) ?? sorted[0];
  if (hit || !lower || !upper || lower === upper) return (hit ?? lower)?.color ?? 'rgba(255, 255, 255, 1)';
  const [from, to] = [parseCssColor(lower.color), parseCssColor(upper.color)];
  if (!from || !to) return lower.color;
  const share = (at - lower.position) / Math.max(1, upper.position - lower.position);
  const mix = (channel: keyof Colour) => from[channel] + (to[channel] - from[channel]) * share;
  return `rgba(${Math.round(mix('red'))}, ${Math.round(mix('green'))}, ${Math.round(mix('blue'))}, ${rounded(mix('alpha'))})`;
}

/** At each of these letters that stands outside of brackets. */
function splitOutside(text: string, letter: string): string[] {
  const parts = [''];
  let depth = 0;
  for (const one of text) {
    depth += one === '(' ? 1 : one === ')' ? -1 : 0;
    if (one === letter && depth === 0) parts.push('');
    else parts[parts.length - 1] += one;
  }
  return parts.map((part) => part.trim()).filter(Boolean);
}
