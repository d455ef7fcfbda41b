import { automationTargetRange } from '@vantora/core/lanes/targetRange.ts';

/** Gains. */
export const LEVELS = automationTargetRange('volume', { version: 1, nodes: [] })!;

/** "-6 dB", "50%", "2x" or "mute" as a gain; nothing where a text says none. A number alone is decibels. */
export function parseVolumeText(text: string): number | null {
  const typed = text.toLowerCase().replaceAll(/\s+/g, '').replace('−', '-').replace(',', '.').replace('×', 'x');
  if (/^(?:-inf(?:inity)?|-∞|silence|mute)$/.test(typed)) return 0;
  const [, times, number, unit] = /^(x?)([-+]?(?:\d+\.?\d*|\.\d+))(%|x|db)?$/.exec(typed) ?? [];
  if (number === undefined || (times && unit)) return null;
  const value = Number(number);
  const gain = times || unit === 'x' ? value : unit === '%' ? value / 100 : 10 ** (value / 20);
  return Math.min(LEVELS.max, Math.max(LEVELS.min, gain));
}

/** For a field that shows per cent: there a number alone is one, unless it is below nothing. */
export const percentForm = {
  write: (percent: number) => `${Math.round(percent)}%`,
  read(text: string) {
    const gain = parseVolumeText(/^\s*\+?[\d.,]+\s*$/.test(text) ? `${text}%` : text);
    return gain === null ? null : gain * 100;
  },
};
