/** Colours by how light, how strong and of what hue they look; "#rrggbb" outside. */
export interface Lab {
  /** From 0, black, to 100, white. */
  l: number;
  a: number;
  b: number;
}

/** The daylight that screens call white. */
const white = [0.95047, 1, 1.08883] as const;

const linear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
const encoded = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055);

const channelsOf = (hex: string) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));

/** Red, green and blue from 0 to 255. */
export function labOf([red, green, blue]: readonly number[]): Lab {
  const [r, g, b] = [red!, green!, blue!].map((value) => linear(value / 255)) as [number, number, number];
  const light = [
    0.4124 * r + 0.3576 * g + 0.1805 * b,
    0.2126 * r + 0.7152 * g + 0.0722 * b,
    0.0193 * r + 0.1192 * g + 0.9505 * b,
  ];
  const [x, y, z] = light.map((value, at) => {
    const part = value / white[at]!;
    return part > 0.008856 ? Math.cbrt(part) : 7.787 * part + 16 / 116;
  }) as [number, number, number];
  return { l: 116 * y - 16, a: 500 * (x - y), b: 200 * (y - z) };
}

export const labOfHex = (hex: string): Lab => labOf(channelsOf(hex));

export const chromaOf = ({ a, b }: Lab): number => Math.hypot(a, b);

export function withChroma(colour: Lab, chroma: number): Lab {
  const share = chroma / (chromaOf(colour) || 1);
  return { l: colour.l, a: colour.a * share, b: colour.b * share };
}

function channels({ a, b, l }: Lab): number[] {
  const y = (l + 16) / 116;
  const [x, , z] = [y + a / 500, y, y - b / 200];
  const [lightX, lightY, lightZ] = [x, y, z].map((part, at) => {
    return (part ** 3 > 0.008856 ? part ** 3 : (part - 16 / 116) / 7.787) * white[at]!;
  }) as [number, number, number];
  return [
    3.2406 * lightX - 1.5372 * lightY - 0.4986 * lightZ,
    -0.9689 * lightX + 1.8758 * lightY + 0.0415 * lightZ,
    0.0557 * lightX - 0.204 * lightY + 1.057 * lightZ,
  ];
}

/** The colour, or the strongest one of its hue and light that a screen can show. */
export function hexOf(colour: Lab): string {
  let shown = colour;
  while (chromaOf(shown) > 1 && channels(shown).some((value) => value < -0.001 || value > 1.001))
    shown = withChroma(shown, chromaOf(shown) - 1);
  const bytes = channels(shown).map((value) => Math.round(encoded(Math.min(1, Math.max(0, value))) * 255));
  return `#${bytes.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
}

/** How well one can be read on the other, from 1 to 21. */
export function contrast(one: string, other: string): number {
  const [darker, lighter] = [one, other]
    .map((hex) => {
      const [red, green, blue] = channelsOf(hex).map((value) => linear(value / 255)) as [number, number, number];
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    })
    .toSorted((a, b) => a - b) as [number, number];
  return (lighter + 0.05) / (darker + 0.05);
}
