/**
 * Fills a hole with what is around it. For every spot of the hole the most similar spot elsewhere is looked for, from a
 * coarse picture to a fine one, and each pixel becomes what the spots that cover it agree on.
 */
import type { Rgb } from './raster.ts';
import { halved, type Level, smoothInto } from './smoothInto.ts';

/** Spots are squares that reach so far from their middle. */
const reach = 3;
const rounds = 4;
const smallestSide = 32;

/** For each pixel the one that its spot is copied from. */
type Sources = Int32Array;

/** Always the same for the same picture. */
function createChance() {
  let state = 0x2545f491;
  return (below: number) => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) % below;
  };
}

/** Pixels whose spot lies wholly in what is known. */
function knownSpots({ height, hole, width }: Level): { list: number[]; isKnown: Uint8Array } {
  const isKnown = new Uint8Array(hole.length);
  const list: number[] = [];
  for (let y = reach; y < height - reach; y++)
    for (let x = reach; x < width - reach; x++) {
      let free = true;
      for (let down = -reach; free && down <= reach; down++)
        for (let right = -reach; free && right <= reach; right++) free = !hole[(y + down) * width + x + right];
      if (!free) continue;
      isKnown[y * width + x] = 1;
      list.push(y * width + x);
    }
  return { list, isKnown };
}

/** How unlike two spots are; given up once it is more than `most`. */
function difference({ colours, height, width }: Level, at: number, source: number, most: number): number {
  const [x, y] = [at % width, Math.floor(at / width)];
  let sum = 0;
  for (let down = -reach; down <= reach; down++) {
    if (y + down < 0 || y + down >= height) continue;
    for (let right = -reach; right <= reach; right++) {
      if (x + right < 0 || x + right >= width) continue;
      const a = (at + down * width + right) * 3;
      const b = (source + down * width + right) * 3;
      const [red, green, blue] = [
        colours[a]! - colours[b]!,
        colours[a + 1]! - colours[b + 1]!,
        colours[a + 2]! - colours[b + 2]!,
      ];
      sum += red * red + green * green + blue * blue;
    }
    if (sum >= most) return sum;
  }
  return sum;
}

/** Every pixel of the hole becomes the mean of what the spots that cover it have there; the best ones count most. */
function agree(level: Level, spots: readonly number[], sources: Sources, unlike: Float32Array): void {
  const { colours, height, hole, width } = level;
  const sums = new Float32Array(colours.length);
  const weights = new Float32Array(hole.length);
  for (const at of spots) {
    const source = sources[at]!;
    const weight = 1 / (200 + unlike[at]!) ** 2;
    const [x, y] = [at % width, Math.floor(at / width)];
    for (let down = -reach; down <= reach; down++)
      for (let right = -reach; right <= reach; right++) {
        if (x + right < 0 || x + right >= width || y + down < 0 || y + down >= height) continue;
        const to = at + down * width + right;
        if (!hole[to]) continue;
        const from = (source + down * width + right) * 3;
        weights[to]! += weight;
        for (let channel = 0; channel < 3; channel++) sums[to * 3 + channel]! += weight * colours[from + channel]!;
      }
  }
  for (let at = 0; at < hole.length; at++)
    for (let channel = 0; hole[at] && weights[at]! > 0 && channel < 3; channel++)
      colours[at * 3 + channel] = sums[at * 3 + channel]! / weights[at]!;
}

function improve(level: Level, spots: readonly number[], known: Uint8Array, sources: Sources, unlike: Float32Array) {
  const { height, width } = level;
  const chance = createChance();
  const tryOne = (at: number, source: number) => {
    if (source < 0 || !known[source] || source === sources[at]) return;
    const found = difference(level, at, source, unlike[at]!);
    if (found < unlike[at]!) [unlike[at], sources[at]] = [found, source];
  };
  for (let round = 0; round < 2; round++) {
    const forward = round % 2 === 0;
    const step = forward ? 1 : -1;
    for (let turn = 0; turn < spots.length; turn++) {
      const at = spots[forward ? turn : spots.length - 1 - turn]!;
      // What suits a neighbour often suits here, one step on.
      if (sources[at - step]! >= 0) tryOne(at, sources[at - step]! + step);
      if (sources[at - step * width]! >= 0) tryOne(at, sources[at - step * width]! + step * width);
      for (let radius = Math.max(width, height); radius >= 1; radius >>= 1) {
        const best = sources[at]!;
        const x = (best % width) + chance(2 * radius + 1) - radius;
        const y = Math.floor(best / width) + chance(2 * radius + 1) - radius;
        if (x >= 0 && x < width && y >= 0 && y < height) tryOne(at, y * width + x);
      }
    }
  }
}

/** Pixels near the hole, whose spots reach into it. */
function spotsOf({ height, hole, width }: Level): number[] {
  const spots: number[] = [];
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      let covers = false;
      for (let down = -reach; !covers && down <= reach; down++)
        for (let right = -reach; !covers && right <= reach; right++)
          covers =
            x + right >= 0 &&
            x + right < width &&
            y + down >= 0 &&
            y + down < height &&
            hole[(y + down) * width + x + right] === 1;
      if (covers) spots.push(y * width + x);
    }
  return spots;
}

/** Of a coarser level, in the pixels of this one. */
function finer(level: Level, coarse: Level, before: Sources, at: number): number {
  const x = Math.min(coarse.width - 1, (at % level.width) >> 1);
  const y = Math.min(coarse.height - 1, Math.floor(at / level.width) >> 1);
  const source = before[y * coarse.width + x]!;
  if (source < 0) return -1;
  const right = (source % coarse.width) * 2 + ((at % level.width) & 1);
  const down = Math.floor(source / coarse.width) * 2 + (Math.floor(at / level.width) & 1);
  return down * level.width + right;
}

interface Filling {
  sources: Sources;
  /** By how much each colour of the copy is to be lighter, so that it meets the hole's edge without a seam. */
  lighter: Float32Array;
}

/** Where each pixel of the hole is copied from; nothing where too little is known to copy anything. */
export function findSources(picture: Rgb, hole: Uint8Array): Filling | undefined {
  const levels: Level[] = [{ ...picture, colours: Float32Array.from(picture.data), hole }];
  while (Math.min(levels.at(-1)!.width, levels.at(-1)!.height) >= 2 * smallestSide) {
    const next = halved(levels.at(-1)!);
    if (knownSpots(next).list.length < 64) break;
    levels.push(next);
  }
  let sources: Sources | undefined;
  for (let depth = levels.length - 1; depth >= 0; depth--) {
    const level = levels[depth]!;
    const coarse = levels[depth + 1];
    const { isKnown, list } = knownSpots(level);
    if (list.length === 0) return undefined;
    const spots = spotsOf(level);
    const chance = createChance();
    const before = sources;
    const now: Sources = new Int32Array(level.hole.length).fill(-1);
    const unlike = new Float32Array(level.hole.length).fill(Infinity);
    for (const at of spots) {
      const source = coarse && before ? finer(level, coarse, before, at) : -1;
      now[at] = source >= 0 && isKnown[source] ? source : list[chance(list.length)]!;
    }
    // At first the hole is a soft blend of its edges: what is looked for then has the colours that belong there.
    if (coarse) agree(level, spots, now, unlike.fill(0));
    else smoothInto(level);
    for (let round = 0; round < rounds; round++) {
      for (const at of spots) unlike[at] = difference(level, at, now[at]!, Infinity);
      improve(level, spots, isKnown, now, unlike);
      agree(level, spots, now, unlike);
    }
    sources = now;
  }
  return { sources: sources!, lighter: seamOf(picture, hole, sources!) };
}

/** Around the hole it is known by how much the copy misses the picture; inwards that is evened out. */
function seamOf({ data, height, width }: Rgb, hole: Uint8Array, sources: Sources): Float32Array {
  const seam: Level = { width, height, colours: new Float32Array(hole.length * 3), hole: Uint8Array.from(hole) };
  for (let at = 0; at < hole.length; at++) {
    const source = sources[at]!;
    if (hole[at] || source < 0) continue;
    for (let channel = 0; channel < 3; channel++)
      seam.colours[at * 3 + channel] = data[at * 3 + channel]! - data[source * 3 + channel]!;
  }
  smoothInto(seam);
  return seam.colours;
}
