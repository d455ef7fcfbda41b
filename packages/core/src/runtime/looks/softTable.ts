/** Sends colours through a grade's table without a graphics card, ten times as fast as a browser that stands in for one. */

/** Red, green and blue of each entry; red is counted fastest. In 256ths of a level, so that whole numbers are enough. */
export type SoftTable = Int32Array;

const LEVEL = 256;

export function softTable(table: Float32Array): SoftTable {
  const soft = new Int32Array((table.length / 4) * 3);
  for (let entry = 0; entry < soft.length / 3; entry += 1) {
    for (let channel = 0; channel < 3; channel += 1) {
      soft[entry * 3 + channel] = Math.round(table[entry * 4 + channel]! * 255 * LEVEL) + LEVEL / 2;
    }
  }
  return soft;
}

/**
 * Changes the pixels in place. A colour lies among eight entries; the way from the darkest to the brightest of them, along
 * its strongest channel first, passes four, and these are mixed. Written out, since it runs two million times a picture.
 */
export function applySoftTable(pixels: Uint8ClampedArray, table: SoftTable, size: number): void {
  const first = new Int32Array(256);
  const rest = new Int32Array(256);
  for (let value = 0; value < 256; value += 1) {
    const place = (value * (size - 1)) / 255;
    first[value] = Math.min(size - 2, Math.floor(place));
    rest[value] = Math.round((place - first[value]!) * LEVEL);
  }
  const [red, green, blue] = [3, size * 3, size * size * 3];
  const all = red + green + blue;
  for (let at = 0; at < pixels.length; at += 4) {
    const [r, g, b] = [rest[pixels[at]!]!, rest[pixels[at + 1]!]!, rest[pixels[at + 2]!]!];
    const dark = first[pixels[at]!]! * red + first[pixels[at + 1]!]! * green + first[pixels[at + 2]!]! * blue;
    const bright = dark + all;
    let one = dark;
    let two = dark;
    let most = r;
    let middle = g;
    let least = b;
    if (r >= g) {
      if (g >= b) [one, two] = [red, red + green];
      else if (r >= b) [one, two, middle, least] = [red, red + blue, b, g];
      else [one, two, most, middle, least] = [blue, red + blue, b, r, g];
    } else if (b >= g) [one, two, most, middle, least] = [blue, green + blue, b, g, r];
    else if (b >= r) [one, two, most, middle, least] = [green, green + blue, g, b, r];
    else [one, two, most, middle, least] = [green, red + green, g, r, b];
    one += dark;
    two += dark;
    for (let channel = 0; channel < 3; channel += 1) {
      pixels[at + channel] =
        (table[dark + channel]! * (LEVEL - most) +
          table[one + channel]! * (most - middle) +
          table[two + channel]! * (middle - least) +
          table[bright + channel]! * least) >>
        16;
    }
  }
}
