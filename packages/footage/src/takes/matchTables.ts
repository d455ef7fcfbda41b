/** Tables that bring the colours of one picture to those of another: 256 values for each of red, green and blue. */
export type Histogram = readonly [red: Float64Array, green: Float64Array, blue: Float64Array];
export type Tables = readonly [red: number[], green: number[], blue: number[]];

export const emptyHistogram = (): Histogram => [new Float64Array(256), new Float64Array(256), new Float64Array(256)];

export const addHistograms = (a: Histogram, b: Histogram): Histogram =>
  a.map((channel, at) => channel.map((count, value) => count + b[at]![value]!)) as unknown as Histogram;

/** Less than this share at either end is noise, and light that blinks. */
const clipped = 0.02;
const steps = 24;
const leastFade = 24;

const totalOf = (counts: Float64Array) => counts.reduce((sum, count) => sum + count, 0);

/** The value below which that share of the pixels lies, between two values where need be. */
function quantile(counts: Float64Array, share: number): number {
  const wanted = totalOf(counts) * share;
  let sum = 0;
  for (let value = 0; value < 256; value++) {
    const count = counts[value]!;
    if (sum + count >= wanted && count > 0) return value - 0.5 + (wanted - sum) / count;
    sum += count;
  }
  return 255;
}

export function matchTables(from: Histogram, to: Histogram): Tables {
  const shares = Array.from({ length: steps + 1 }, (_, at) => clipped + ((1 - 2 * clipped) * at) / steps);
  const matched = from.map((counts, at) => {
    const points = shares.map((share) => [quantile(counts, share), quantile(to[at]!, share)] as const);
    return { low: points[0]![0], high: points.at(-1)![0], valueAt: (input: number) => between(points, input) };
  });
  const lowest = Math.min(...matched.map(({ low }) => low));
  const highest = Math.max(...matched.map(({ high }) => high));
  return matched.map(({ high, low, valueAt }) => {
    let last = 0;
    return Array.from({ length: 256 }, (_, input) => {
      const edge = Math.min(high, Math.max(low, input));
      const offset = valueAt(edge) - edge;
      // What neither picture has shown keeps its colour; the way there is smooth.
      const beyond = Math.max(0, lowest - input, input - highest);
      const way = Math.min(1, beyond / Math.max(leastFade, Math.ceil(1.5 * Math.abs(offset))));
      const value = input === edge ? valueAt(input) : input + offset * (1 - way * way * (3 - 2 * way));
      return (last = Math.max(last, Math.min(255, Math.max(0, Math.round(value)))));
    });
  }) as unknown as Tables;
}

function between(points: readonly (readonly [number, number])[], input: number): number {
  const next = points.findIndex(([x]) => x >= input);
  if (next <= 0) return points[Math.max(0, next)]![1];
  const [[x0, y0], [x1, y1]] = [points[next - 1]!, points[next]!];
  return x1 > x0 ? y0 + ((y1 - y0) * (input - x0)) / (x1 - x0) : y1;
}

/** How far the tables move the pixels of a picture on average, of 255. */
export function changeOf(tables: Tables, counts: Histogram): number {
  const changes = tables.map((table, at) => {
    const total = totalOf(counts[at]!);
    const sum = counts[at]!.reduce((moved, count, value) => moved + count * Math.abs(table[value]! - value), 0);
    return total > 0 ? sum / total : 0;
  });
  return Math.max(...changes);
}

/** The mean of a picture's channels once the tables are applied. */
export const meansAfter = (tables: Tables, counts: Histogram): number[] =>
  tables.map((table, at) => {
    const sum = counts[at]!.reduce((whole, count, value) => whole + count * table[value]!, 0);
    return sum / Math.max(1, totalOf(counts[at]!));
  });

export const identity = Array.from({ length: 256 }, (_, value) => value);

/** As a filter: straight lines between every eighth value. */
export function tablesFilter(tables: Tables): string {
  const line = (table: readonly number[]) => {
    let written = String(table[255]);
    for (let from = 248; from >= 0; from -= 8) {
      const to = Math.min(255, from + 8);
      const slope = (table[to]! - table[from]!) / (to - from);
      written = `if(lt(val,${to}),${table[from]}+(val-${from})*${slope.toFixed(4)},${written})`;
    }
    return written;
  };
  const [red, green, blue] = tables;
  return `lutrgb=r='${line(red)}':g='${line(green)}':b='${line(blue)}'`;
}
