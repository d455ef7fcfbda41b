// Between the pixels of the browser and those of films: I420 of BT.709, limited range. Sizes are even, from 8 on.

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

/** From BGRX. Eight pixels of two rows at once; of a width that eight does not divide, the last eight are done again. */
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

/** Six bits behind the point, as far as sixteen hold them; what goes beyond is white or black anyway. */
// @ts-ignore: decorator
@inline
function scaled(value: v128, factor: i16): v128 {
  return i16x8.q15mulr_sat_s(i16x8.shl(value, 7), i16x8.splat(factor));
}

/** Eight pixels of one channel. */
// @ts-ignore: decorator
@inline
function channel(light: v128, tint: v128): v128 {
  const value = i16x8.shr_s(i16x8.add_sat_s(i16x8.add_sat_s(light, tint), i16x8.splat(32)), 6);
  return i8x16.narrow_i16x8_u(value, value);
}

/** Four values, each for two pixels. */
// @ts-ignore: decorator
@inline
function tints(at: usize): v128 {
  const four = v128.load32_zero(at);
  const eight = i8x16.shuffle(four, four, 0, 0, 1, 1, 2, 2, 3, 3, 0, 0, 0, 0, 0, 0, 0, 0);
  return i16x8.sub(i16x8.extend_low_i8x16_u(eight), i16x8.splat(128));
}

/** To RGBA, opaque. */
export function toRGBA(from: usize, to: usize, width: i32, height: i32): void {
  const us = from + width * height;
  const vs = us + ((width * height) >> 2);
  const opaque = i8x16.splat(-1);
  for (let y = 0; y < height; y += 2) {
    for (let step = 0; step < width; step += 8) {
      const x = min(step, width - 8);
      const at = (y >> 1) * (width >> 1) + (x >> 1);
      const u = tints(us + at);
      const v = tints(vs + at);
      const red = scaled(v, 29372);
      const green = i16x8.neg(i16x8.add(scaled(u, 3494), scaled(v, 8731)));
      const blue = i16x8.add_sat_s(i16x8.shl(u, 6), scaled(u, 18226));
      for (let row = y; row < y + 2; row += 1) {
        const lights = i16x8.extend_low_i8x16_u(v128.load64_zero(from + row * width + x));
        const light = scaled(i16x8.sub(lights, i16x8.splat(16)), 19077);
        const rg = i8x16.shuffle(channel(light, red), channel(light, green), 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
        const ba = i8x16.shuffle(channel(light, blue), opaque, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
        const pixels = to + ((row * width + x) << 2);
        v128.store(pixels, v128.shuffle<i16>(rg, ba, 0, 8, 1, 9, 2, 10, 3, 11));
        v128.store(pixels, v128.shuffle<i16>(rg, ba, 4, 12, 5, 13, 6, 14, 7, 15), 16);
      }
    }
  }
}
