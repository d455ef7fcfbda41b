/** Channels from 0 to 255, alpha from 0 to 1. */
export interface Colour {
  red: number;
  green: number;
  blue: number;
  alpha: number;
}

/** Reads "transparent", the four forms with "#", and rgb or rgba. Null for all else. */
export function parseCssColor(text: string): Colour | null {
  const written = text.trim().toLowerCase();
  if (written === 'transparent') return { red: 0, green: 0, blue: 0, alpha: 0 };
  const digits = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/.exec(written)?.[1];
  if (digits) {
    // Short forms are doubled digit by digit: "0f08" becomes "00ff0088", whose alpha is 136 / 255.
    const pairs = (digits.length < 6 ? digits.replaceAll(/./g, '$&$&') : digits).match(/../g)!;
    const [red, green, blue, alpha = 255] = pairs.map((pair) => Number.parseInt(pair, 16));
    return { red: red!, green: green!, blue: blue!, alpha: alpha / 255 };
  }
  // Text of another form leaves `channels` empty, so the count of parts below turns it into null.
  const [channels = '', ...alphas] = /^rgba?\(([^)]*)\)$/.exec(written)?.[1]!.split('/') ?? [];
  const parts = pieces(channels);
  // The alpha follows a slash, or stands fourth.
  if (alphas.length > 1 || (alphas.length === 1 && parts.length !== 3)) return null;
  parts.push(...alphas.flatMap(pieces));
  // parseFloat would accept trailing letters, so each part must match as a whole first.
  if (parts.length < 3 || parts.length > 4 || !parts.every((part) => /^[+-]?\d*\.?\d+%?$/.test(part))) return null;
  // `most` is the top of the range and also what 100% means: 20% of 255 is 51, and 50% of an alpha
  // is 0.5.
  const read = (part: string, most: number) =>
    Math.min(most, Math.max(0, Number.parseFloat(part) * (part.endsWith('%') ? most / 100 : 1)));
  const [red, green, blue] = parts.map((part) => Math.round(read(part, 255)));
  return { red: red!, green: green!, blue: blue!, alpha: read(parts[3] ?? '1', 1) };
}

/**
 * Commas and spaces separate alike; the filter drops empty pieces at the ends.
 */
const pieces = (text: string) => text.split(/[\s,]+/).filter(Boolean);
