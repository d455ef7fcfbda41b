/** Which letters a page is written in: of a family, only the faces that hold some of them are put into it. */

/** Code points. Plain Latin letters always count: scripts and people may write them at any time. */
export function charactersUsedIn(html: string): number[] {
  const points = new Set([0x41]);
  for (const [whole, escaped, hex, decimal] of html.matchAll(
    /\P{ASCII}|\\u\{?([\da-f]{4,5})|&#x([\da-f]+);|&#(\d+);/giu,
  )) {
    const written = escaped ?? hex;
    points.add(decimal ? Number(decimal) : written ? Number.parseInt(written, 16) : whole.codePointAt(0)!);
  }
  return [...points].filter((point) => point <= 0x10ffff);
}

/** Whether a face's `unicode-range` has any of the characters. A face without one has all. */
export function holdsAny(unicodeRange: string | undefined, characters: readonly number[]): boolean {
  if (unicodeRange === undefined) return true;
  return [...unicodeRange.matchAll(/U\+([\da-f?]+)(?:-([\da-f]+))?/gi)].some(([, first = '', last = first]) => {
    const [from, to] = [first.replaceAll('?', '0'), last.replaceAll('?', 'f')].map((end) => Number.parseInt(end, 16));
    return characters.some((point) => point >= from! && point <= to!);
  });
}
