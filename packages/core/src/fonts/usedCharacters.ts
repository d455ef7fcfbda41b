/** Whether a page has any character of a face's `unicode-range`. */
export type CoversRange = (unicodeRange: string | undefined) => boolean;

/** Plain Latin letters always count: scripts and people may write them at any time. */
export function charactersUsedIn(html: string): CoversRange {
  const points = new Set([0x41]);
  for (const [whole, escaped, hex, decimal] of html.matchAll(
    /\P{ASCII}|\\u\{?([\da-f]{4,5})|&#x([\da-f]+);|&#(\d+);/giu,
  )) {
    const written = escaped ?? hex;
    points.add(decimal ? Number(decimal) : written ? Number.parseInt(written, 16) : whole.codePointAt(0)!);
  }
  return (unicodeRange) =>
    unicodeRange === undefined ||
    [...unicodeRange.matchAll(/U\+([\da-f?]+)(?:-([\da-f]+))?/gi)].some(([, first = '', last = first]) => {
      const [from, to] = [first.replaceAll('?', '0'), last.replaceAll('?', 'f')].map((end) => Number.parseInt(end, 16));
      return [...points].some((point) => point >= from! && point <= to!);
    });
}
