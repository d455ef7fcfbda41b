/** An address in a text, and how another one would stand in its place. */
export interface WrittenAddress {
  /** Where all that `write` replaces begins: with its quotes, where it has any. */
  start: number;
  end: number;
  /** As a browser reads it, without escapes. */
  address: string;
  write: (address: string) => string;
}

/** The text with other addresses; all else, and each address that stays the same, keeps its characters. */
export function rewriteAddresses<Found extends WrittenAddress>(
  text: string,
  found: readonly Found[],
  rewrite: (found: Found) => string,
): string {
  let [result, done] = ['', 0];
  for (const one of found) {
    const now = rewrite(one);
    if (now === one.address) continue;
    result += text.slice(done, one.start) + one.write(now);
    done = one.end;
  }
  return done === 0 ? text : result + text.slice(done);
}
