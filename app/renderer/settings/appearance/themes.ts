import {
  themeFrom,
  WINDOW_GROUNDS,
  type Appearance,
  type ResolvedChrome,
  type Theme,
} from '@vantora/studio-contracts/appearance.ts';
import { appearanceStore } from '../../frame/appearance/appearanceStore.ts';
import { contrast, mix, READABLE } from '../../frame/appearance/themeColours.ts';
import { accents } from './accents.ts';

/** As the page's tokens have it. */
const inks: Record<ResolvedChrome, string> = { paper: '#1f1c18', night: '#ebe6de' };

/** The person's own theme, else the app's colours in its form. */
export function themeInForce({ themes, accent }: Appearance, chrome: ResolvedChrome): Theme {
  return (
    themes[chrome] ?? {
      background: WINDOW_GROUNDS[chrome],
      foreground: inks[chrome],
      accent: accents.find(({ value }) => value === accent)!.color,
      font: 'archivo',
    }
  );
}

/** Undefined: the app's own look. */
export function setTheme(chrome: ResolvedChrome, theme: Theme | undefined): void {
  const appearance = appearanceStore.read();
  appearanceStore.write({ ...appearance, themes: { ...appearance.themes, [chrome]: theme } });
}

export const themeText = (theme: Theme): string => JSON.stringify(theme, null, 2);

/** Undefined for what is no theme; it may come from a stranger. */
export function readTheme(text: string): Theme | undefined {
  try {
    return themeFrom(JSON.parse(text));
  } catch {
    return undefined;
  }
}

/** "#" and six digits, from what a person types; undefined for no colour. */
export function hexFrom(text: string): string | undefined {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(text.trim())?.[1]?.toLowerCase();
  return digits && `#${digits.length === 3 ? digits.replaceAll(/./g, '$&$&') : digits}`;
}

/** What is wrong with text that cannot be read well on its background, and the nearest colour that can. */
export function weakText({ background, foreground }: Theme): { ratio: string; better: string } | undefined {
  const ratio = contrast(foreground, background);
  if (ratio >= READABLE) return undefined;
  const end = isDark(background) ? '#ffffff' : '#000000';
  const steps = Array.from({ length: 51 }, (_, step) => mix(foreground, end, step / 50));
  const better = steps.find((ink) => contrast(ink, background) >= READABLE)!;
  // Rounded down: 4.49 is not enough, and must not read as if it were.
  return { ratio: (Math.floor(ratio * 10) / 10).toFixed(1), better };
}

/** Whether white text is read better on it than black. */
export function isDark(background: string): boolean {
  return contrast(background, '#ffffff') > contrast(background, '#000000');
}
