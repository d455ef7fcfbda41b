import type { Theme } from '@vantora/studio-contracts/appearance.ts';

type Rgb = [number, number, number];

/** The least contrast between text and what it stands on: AA. */
export const READABLE = 4.5;

/** The colours that follow from the three a person chose. */
export function themeColours({ background, foreground, accent }: Theme): Record<string, string> {
  const onAccent = contrast(accent, '#14110d') >= contrast(accent, '#fffdf8') ? '#14110d' : '#fffdf8';
  return {
    '--theme-bg': background,
    '--theme-fg': foreground,
    '--theme-accent': accent,
    '--theme-on-accent': onAccent,
    '--theme-accent-hover': mix(accent, onAccent === '#fffdf8' ? '#000000' : '#ffffff', 0.16),
    '--theme-accent-ink': readableOn(background, accent, foreground),
    '--theme-waveform-rgb': channels(foreground).join(', '),
  };
}

/** As near to the accent as text on this background allows; the way goes towards the text's own colour. */
function readableOn(background: string, accent: string, foreground: string): string {
  for (let share = 0; share < 1; share += 0.1) {
    const ink = mix(accent, foreground, share);
    if (contrast(background, ink) >= READABLE) return ink;
  }
  return foreground;
}

function channels(colour: string): Rgb {
  return [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16)) as Rgb;
}

export function mix(from: string, to: string, share: number): string {
  const target = channels(to);
  const mixed = channels(from).map((value, index) => Math.round(value + (target[index]! - value) * share));
  return `#${mixed.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
}

export function contrast(one: string, other: string): number {
  const [darker, lighter] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number];
  return (lighter + 0.05) / (darker + 0.05);
}

function luminance(colour: string): number {
  const [red, green, blue] = channels(colour).map((value) => {
    const part = value / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  }) as Rgb;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
