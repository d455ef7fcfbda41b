import type { Size } from '@vantora/studio-contracts/units.ts';

/** Red, green and blue of each pixel, in turn, and where nothing is known. */
export interface Level extends Size {
  colours: Float32Array;
  hole: Uint8Array;
}

const smoothings = 12;

/** A quarter of the pixels; one is known when all four that it stands for are, and has the mean of those that are. */
export function halved({ colours, height, hole, width }: Level): Level {
  const size = { width: width >> 1, height: height >> 1 };
  const count = size.width * size.height;
  const half = { ...size, colours: new Float32Array(count * 3), hole: new Uint8Array(count) };
  for (let y = 0; y < size.height; y++)
    for (let x = 0; x < size.width; x++) {
      const at = y * size.width + x;
      let known = 0;
      for (const from of [0, 1, width, width + 1].map((step) => y * 2 * width + x * 2 + step)) {
        if (hole[from]) continue;
        known++;
        for (let channel = 0; channel < 3; channel++) half.colours[at * 3 + channel]! += colours[from * 3 + channel]!;
      }
      half.hole[at] = known < 4 ? 1 : 0;
      for (let channel = 0; known && channel < 3; channel++) half.colours[at * 3 + channel]! /= known;
    }
  return half;
}

/** Fills the hole without an edge: each pixel becomes the mean of its neighbours. Changes `colours` in place. */
export function smoothInto(level: Level): void {
  const { colours, height, hole, width } = level;
  const holes: number[] = [];
  for (let at = 0; at < hole.length; at++) if (hole[at]) holes.push(at);
  if (holes.length === 0) return;
  if (Math.min(width, height) >= 4) {
    const coarse = halved(level);
    smoothInto(coarse);
    for (const at of holes) {
      const x = Math.min(coarse.width - 1, (at % width) >> 1);
      const from = Math.min(coarse.height - 1, Math.floor(at / width) >> 1) * coarse.width + x;
      for (let channel = 0; channel < 3; channel++) colours[at * 3 + channel] = coarse.colours[from * 3 + channel]!;
    }
  }
  for (let round = 0; round < smoothings; round++)
    for (const at of round % 2 ? holes.toReversed() : holes) {
      const x = at % width;
      const around = [
        x > 0 ? at - 1 : at,
        x < width - 1 ? at + 1 : at,
        at >= width ? at - width : at,
        at + width < hole.length ? at + width : at,
      ];
      for (let channel = 0; channel < 3; channel++) {
        let sum = 0;
        for (const one of around) sum += colours[one * 3 + channel]!;
        colours[at * 3 + channel] = sum / 4;
      }
    }
}
