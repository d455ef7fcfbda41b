/** Hue in degrees from 0 to below 360; saturation and value from 0 to 1. */
export interface Hsv {
  hue: number;
  saturation: number;
  value: number;
}

/** "#" and six hexadecimal digits. */
export function isHex(text: string): boolean {
  return /^#[0-9a-f]{6}$/i.test(text);
}

/**
 * Expects text that passes `isHex`; other digits would turn into NaN.
 */
export function hexToHsv(hex: string): Hsv {
  const [red, green, blue] = [1, 3, 5].map((at) => parseInt(hex.slice(at, at + 2), 16) / 255) as [
    number,
    number,
    number,
  ];
  const value = Math.max(red, green, blue);
  const spread = value - Math.min(red, green, blue);
  let hue = 0;
  // The remainder keeps hues just below red positive: #FF0080 gives about -0.5, then 5.5, which is
  // 330 degrees.
  if (spread && value === red) hue = ((green - blue) / spread + 6) % 6;
  else if (spread && value === green) hue = (blue - red) / spread + 2;
  else if (spread) hue = (red - green) / spread + 4;
  // Black has a value of 0, which is returned as the saturation instead of dividing by it.
  return { hue: hue * 60, saturation: value && spread / value, value };
}

export function hsvToHex({ hue, saturation, value }: Hsv): string {
  const channel = (shift: number) => {
    const place = (shift + hue / 60) % 6;
    // Green, hue 120 at full saturation and value: shifts 5, 3 and 1 give places 1, 5 and 3, so
    // the channels are 0, 1 and 0.
    return value - value * saturation * Math.max(0, Math.min(place, 4 - place, 1));
  };
  return `#${[5, 3, 1]
    .map((shift) =>
      Math.round(channel(shift) * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`.toUpperCase();
}
