import type { WrittenAddress } from './writtenAddress.ts';

const isSpace = (character: string | undefined) => character !== undefined && ' \t\n\f\r'.includes(character);

/** What would end the address, or the candidate before it. */
const write = (address: string) =>
  address.replaceAll(/\s/g, encodeURIComponent).replace(/^,+|,+$/g, (commas) => '%2C'.repeat(commas.length));

/** The addresses of a `srcset`, as browsers take it apart: a comma within an address is part of it. */
export function sourceSetAddresses(sourceSet: string): WrittenAddress[] {
  const found: WrittenAddress[] = [];
  let at = 0;
  for (;;) {
    while (isSpace(sourceSet[at]) || sourceSet[at] === ',') at += 1;
    if (at >= sourceSet.length) return found;
    const start = at;
    while (at < sourceSet.length && !isSpace(sourceSet[at])) at += 1;
    let end = at;
    while (sourceSet[end - 1] === ',') end -= 1;
    found.push({ start, end, address: sourceSet.slice(start, end), write });
    if (end < at) continue; // the comma ends the candidate: it has no descriptor
    for (let depth = 0; at < sourceSet.length && (depth > 0 || sourceSet[at] !== ','); at += 1) {
      if (sourceSet[at] === '(') depth += 1;
      else if (sourceSet[at] === ')') depth -= 1;
    }
  }
}
