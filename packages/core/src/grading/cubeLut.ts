/** Colour tables in the `.cube` text format. */
import { clamp } from './curveTables.ts';

export type Color = [red: number, green: number, blue: number];

export interface CubeLut {
  title: string;
  size: number;
  domainMin: Color;
  domainMax: Color;
  /** Red, green and blue of each entry; red is counted fastest, blue slowest. */
  table: Float32Array;
}

class CubeLutParseError extends Error {
  override name = 'CubeLutParseError';
}

const LARGEST_SIZE = 256;
/** "0 0 0" and its line end: no entry is shorter. */
const SHORTEST_ENTRY = 6;

/**
 * Reads line by line: keywords fill the header, and lines of numbers fill the table in file order.
 * LUT_3D_SIZE must come before the first entry because it creates the table. Whatever is refused
 * ends in a CubeLutParseError.
 */
export function parseCubeLut(text: string): CubeLut {
  const lut: Omit<CubeLut, 'table'> = { title: '', size: 0, domainMin: [0, 0, 0], domainMax: [1, 1, 1] };
  let table: Float32Array | undefined;
  let filled = 0;
  let number = 0;
  // Returns the error for the caller to throw, so TypeScript sees at each `throw` that the code
  // after it is not reached. The line number is the one at the moment of the call, with blank
  // lines and comments counted.
  const refuse = (why: string) => new CubeLutParseError(`Line ${number} of the LUT ${why}`);

  for (const written of text.split(/\r\n?|\n/)) {
    number++;
    const line = written.replace(/#.*$/, '').trim();
    if (line === '') continue;
    const [word = '', ...rest] = line.split(/\s+/);
    // "nan" and "inf" begin with a letter but are meant as numbers; they go on to the entries,
    // where isColor refuses them.
    if (/^[A-Z]/i.test(word) && !/^(?:nan|inf)/i.test(word)) {
      const values = rest.map(Number);
      if (word === 'TITLE') lut.title = line.slice(word.length).trim().replaceAll(/^"|"$/g, '');
      else if (word === 'LUT_1D_SIZE') throw refuse('begins a one-dimensional table; only 3D LUTs can be used.');
      else if (word === 'LUT_3D_SIZE') {
        // A missing size becomes NaN and is refused. In the length test below, the added 1 stands
        // for a last line without its line end: size 33 means 35937 entries, so at least 215622
        // characters.
        const [size = NaN] = values;
        if (!Number.isInteger(size) || size < 2 || size > LARGEST_SIZE)
          throw refuse(`gives no size from 2 to ${LARGEST_SIZE}.`);
        // The size is only believed as far as the text can hold that many entries.
        if (text.length + 1 < size ** 3 * SHORTEST_ENTRY)
          throw refuse(`asks for ${size ** 3} entries; the file has fewer.`);
        lut.size = size;
        table = new Float32Array(size ** 3 * 3);
      } else if (word === 'LUT_3D_INPUT_RANGE') {
        const [min = NaN, max = NaN] = values;
        // The sum is finite only if both numbers are, so one test serves for the pair.
        if (!Number.isFinite(min + max)) throw refuse('needs two numbers.');
        lut.domainMin = [min, min, min];
        lut.domainMax = [max, max, max];
      } else if (word === 'DOMAIN_MIN' || word === 'DOMAIN_MAX') {
        if (!isColor(values)) throw refuse('needs three numbers.');
        lut[word === 'DOMAIN_MIN' ? 'domainMin' : 'domainMax'] = values;
      }
      // Keywords that are not known are passed over without an error.
      continue;
    }
    const entry = [word, ...rest].map(Number);
    if (!isColor(entry)) throw refuse('needs three numbers.');
    if (!table) throw refuse('stands before LUT_3D_SIZE.');
    // Both counts are multiples of three, so equality is enough to notice a full table before
    // `set` would run past its end.
    if (filled === table.length) throw refuse('is one entry too many.');
    table.set(entry, filled);
    filled += 3;
  }
  if (!table) throw new CubeLutParseError('The LUT has no LUT_3D_SIZE.');
  if (filled < table.length) {
    throw new CubeLutParseError(`The LUT has ${filled / 3} entries instead of ${table.length / 3}.`);
  }
  // Checked after the last line because the two ends of the domain may come in either order.
  if (lut.domainMin.some((min, channel) => min >= lut.domainMax[channel]!)) {
    throw new CubeLutParseError('The domain of the LUT ends before it begins.');
  }
  return { ...lut, table };
}

function isColor(values: number[]): values is Color {
  return values.length === 3 && values.every(Number.isFinite);
}

/**
 * Keeps the division in sampleCube away from zero where a domain is almost a single point.
 */
const NARROWEST_DOMAIN = 0.00001;

/** Blends the eight entries around a colour. */
export function sampleCube({ size, domainMin, domainMax, table }: CubeLut, color: Color): Color {
  // Places the colour in the lattice, with values outside the domain held at its edge. For size 33
  // and a domain from 0 to 1, 0.51 lies at 16.32: below 16, above 17, part 0.32. At 1 it is 32,
  // and `above` stays at 32 instead of leaving the table.
  const places = color.map((value, channel) => {
    const span = Math.max(NARROWEST_DOMAIN, domainMax[channel]! - domainMin[channel]!);
    const at = clamp((value - domainMin[channel]!) / span, 0, 1) * (size - 1);
    const below = Math.floor(at);
    return { below, above: Math.min(below + 1, size - 1), part: at - below };
  });
  const [red, green, blue] = places as [Place, Place, Place];
  // Red moves by one entry, green by a row, blue by a whole layer: for size 33, entry (1, 2, 0)
  // begins at (1 + 66) * 3 = 201.
  const entry = (r: number, g: number, b: number, channel: number) =>
    table[(r + g * size + b * size * size) * 3 + channel]!;
  const mixed = (g: number, b: number, channel: number) =>
    mix(entry(red.below, g, b, channel), entry(red.above, g, b, channel), red.part);
  const face = (b: number, channel: number) =>
    mix(mixed(green.below, b, channel), mixed(green.above, b, channel), green.part);
  return [0, 1, 2].map((channel) => mix(face(blue.below, channel), face(blue.above, channel), blue.part)) as Color;
}

interface Place {
  below: number;
  above: number;
  part: number;
}

/**
 * `part` is not clamped: beyond 0 to 1 the result goes past the two ends.
 */
export function mix(from: number, to: number, part: number): number {
  return from + (to - from) * part;
}
