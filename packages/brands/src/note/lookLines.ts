/*
 * Writes a brand's look as labelled lines: description, colors, type, font addresses and placed
 * paths. A part that is empty gives no line, and a hosted font is listed only with an https
 * address. Names and the description go through bounded, which the other note modules share;
 * placed paths are written in full.
 */
import type { BrandSpec } from '@vantora/studio-contracts/brandKits/brandKit.ts';

/** A site has written it: one line, and no more than so much. */
export const bounded = (text: string, most: number): string => {
  // Line breaks turn into spaces, so a text from a site can't begin a line of its own in the note.
  const line = text.replaceAll(/\s+/g, ' ').trim();
  // The ellipsis counts towards the limit: with 80 allowed, 81 characters become 79 and the
  // ellipsis.
  return line.length > most ? `${line.slice(0, most - 1)}…` : line;
};

const longest = { name: 80, description: 300, hex: 9, address: 300 };
/**
 * Gives an array of one line or none, to be spread into the result.
 */
const list = (label: string, items: readonly string[], between: string) =>
  items.length ? [`${label}: ${items.join(between)}`] : [];

/** How a brand looks, for an agent. */
export function lookLines(
  { colors = [], description, fonts = [], typography = [] }: BrandSpec,
  placed: { logos: readonly string[]; fonts: readonly string[] },
): string[] {
  const name = (text: string) => bounded(text, longest.name);
  return [
    ...(description?.trim() ? [`About the brand: ${bounded(description, longest.description)}`] : []),
    ...list(
      'Colors',
      colors.map(
        (color) =>
          `${name(color.name)} ${color.hex.slice(0, longest.hex)}${color.role ? ` (${name(color.role)})` : ''}`,
      ),
      ', ',
    ),
    ...list(
      'Type',
      typography.map(
        ({ font_family: family = '', role, weight }) =>
          `${name(role)}: ${name(family)} ${typeof weight === 'number' ? weight : 400}`,
      ),
      '; ',
    ),
    ...list(
      'Font files',
      fonts.flatMap(({ family, hosted_url: address = '' }) =>
        address.startsWith('https://') ? [`${name(family)}: ${address.slice(0, longest.address)}`] : [],
      ),
      '; ',
    ),
    ...list("Font files (paths from this project's folder)", placed.fonts, ', '),
    ...list("Logos (paths from this project's folder)", placed.logos, ', '),
  ];
}
