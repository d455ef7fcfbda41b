// The picture as the encoder takes it: BGRX pixels to I420, BT.709, limited range. Sizes are even.

/** 14 bits for brightness, 16 for the colours of four pixels together. */
const toY = i16x8(1016, 10064, 2992, 0, 1016, 10064, 2992, 0);
const toU = i16x8(7196, -5547, -1649, 0, 7196, -5547, -1649, 0);
const toV = i16x8(-660, -6536, 7196, 0, -660, -6536, 7196, 0);
const roundY = i32x4.splat((16 << 14) + 8192);
const roundC = i32x4.splat((128 << 16) + 32768);

/** Each pair of pixels gives two halves of a sum; four pixels' sums from two pairs. */
// @ts-ignore: decorator
@inline
function sums(first: v128, second: v128): v128 {
  return i32x4.add(v128.shuffle<i32>(first, second, 0, 2, 4, 6), v128.shuffle<i32>(first, second, 1, 3, 5, 7));
}

/** Brightness of four pixels. */
// @ts-ignore: decorator
@inline
function brightness(pixels: v128): v128 {
  const low = i32x4.dot_i16x8_s(i16x8.extend_low_i8x16_u(pixels), toY);
  const high = i32x4.dot_i16x8_s(i16x8.extend_high_i8x16_u(pixels), toY);
  return i32x4.shr_u(i32x4.add(sums(low, high), roundY), 14);
}

/** Two sums of 2x2 pixels, from four pixels of each row. */
// @ts-ignore: decorator
@inline
function squares(upper: v128, lower: v128): v128 {
  const low = i16x8.add(i16x8.extend_low_i8x16_u(upper), i16x8.extend_low_i8x16_u(lower));
  const high = i16x8.add(i16x8.extend_high_i8x16_u(upper), i16x8.extend_high_i8x16_u(lower));
  return i16x8.add(v128.shuffle<i64>(low, high, 0, 2), v128.shuffle<i64>(low, high, 1, 3));
}

// @ts-ignore: decorator
@inline
function colour(first: v128, second: v128, weights: v128): v128 {
  const sum = sums(i32x4.dot_i16x8_s(first, weights), i32x4.dot_i16x8_s(second, weights));
  return i32x4.shr_u(i32x4.add(sum, roundC), 16);
}

// @ts-ignore: decorator
@inline
function bytes(first: v128, second: v128): v128 {
  const words = i16x8.narrow_i32x4_s(first, second);
  return i8x16.narrow_i16x8_u(words, words);
}

/** Eight pixels of two rows at once; of a width that eight does not divide, the last eight are done again. */
export function toI420(from: usize, to: usize, width: i32, height: i32): void {
  const u = to + width * height;
  const v = u + ((width * height) >> 2);
  for (let y = 0; y < height; y += 2) {
    for (let step = 0; step < width; step += 8) {
      const x = min(step, width - 8);
      const upper = from + ((y * width + x) << 2);
      const lower = upper + (width << 2);
      const a = v128.load(upper);
      const b = v128.load(upper, 16);
      const c = v128.load(lower);
      const d = v128.load(lower, 16);
      const row = to + y * width + x;
      v128.store64_lane(row, bytes(brightness(a), brightness(b)), 0);
      v128.store64_lane(row + width, bytes(brightness(c), brightness(d)), 0);
      const first = squares(a, c);
      const second = squares(b, d);
      const at = ((y >> 1) * (width >> 1)) + (x >> 1);
      const us = colour(first, second, toU);
      const vs = colour(first, second, toV);
      v128.store32_lane(u + at, bytes(us, us), 0);
      v128.store32_lane(v + at, bytes(vs, vs), 0);
    }
  }
}
