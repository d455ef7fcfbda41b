/** Pixels below the reader's upper edge at which a section counts as being read. */
const READ_FROM = 120;

/** The last section that has come up so far; at the end of the page always the last one. */
export function readingAt(places: readonly { id: string; top: number }[], isAtEnd: boolean): string | undefined {
  if (isAtEnd) return places.at(-1)?.id;
  return (places.findLast(({ top }) => top < READ_FROM) ?? places[0])?.id;
}
