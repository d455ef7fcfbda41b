import { rewriteAddresses } from '@vantora/parsers/addresses/writtenAddress.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';
import { openSource } from '../source/openSource.ts';
import type { FoundAddress } from './codeAddresses.ts';
import { formatOfFile, placesOf, type Format, type Place } from './places.ts';
import { folderOf, leadTo } from './projectPaths.ts';

export interface Move {
  /** Where the text lies, and where it will: the same for one that stays. */
  from: string;
  to: string;
  /** Where a file, or a folder, will lie; all stay without it. */
  placeOf?: (path: string) => string;
  /** Whether the project has such a file before the move or, with a slash at the end, such a folder. */
  has?: (path: string) => boolean;
}

/**
 * A page, style sheet, script or JSON file after files have moved, itself perhaps among them: all its addresses lead to
 * the same files as before. Only those that change are written anew; everything else keeps its characters.
 */
export function moveReferences(text: string, move: Move): string {
  const format = formatOfFile(move.from);
  if (format) return rewriteFound(text, format, move);
  const source = openSource(text);
  for (const element of elementsIn(source.page.documentElement)) {
    const { startTag, endTag, endOffset } = element.sourceCodeLocation ?? {};
    if (!startTag) continue;
    for (const place of placesOf(element)) {
      if (place.attribute) {
        const now = rewriteFound(place.value, place, move);
        if (now !== place.value) source.editTag(element, (tag) => withValue(tag, place.attribute!, now));
        continue;
      }
      // As it is written: the parser has made the ends of its lines alike.
      const [start, end] = [startTag.endOffset, endTag?.startOffset ?? endOffset!];
      const written = text.slice(start, end);
      const now = rewriteFound(written, place, move);
      if (now !== written) source.editRange(start, end, now);
    }
  }
  return source.text();
}

const rewriteFound = (text: string, format: Format, move: Move) =>
  rewriteAddresses(text, format.read(text), (found) => newAddress(found, format, move));

function newAddress(
  found: FoundAddress,
  { isPath }: Format,
  { from, to, placeOf = (path) => path, has }: Move,
): string {
  const folder = folderOf(from);
  return leadTo(found, { folder, has }, ({ path, base }) => {
    // What is named from the project's folder goes on being so.
    const isFromProject = base === '' && (found.fromProject || folder !== '');
    return { path: placeOf(path), base: isFromProject ? '' : folderOf(to), ...(isPath && { isPath }) };
  });
}

/** Writes only that part of the value anew that has changed. */
function withValue(tag: string, { name, prefix, value: before }: Place['attribute'] & object, now: string): string {
  const written = prefix ? `${prefix}:${name}` : name;
  const old = scanHtmlTags(tag)[0]?.attributes.find((attribute) => attribute.name === written.toLowerCase());
  if (!old) return tag;
  let [same, rest] = [0, 0];
  if (old.quote !== '' && old.value === before) {
    while (same < now.length && now[same] === before[same]) same += 1;
    const longest = Math.min(now.length, before.length) - same;
    while (rest < longest && now.at(-1 - rest) === before.at(-1 - rest)) rest += 1;
  }
  const quote = old.quote || '"';
  const changed = escapeAttribute(now.slice(same, now.length - rest), quote);
  const kept = old.quote === '' ? [quote, quote] : ['', ''];
  return tag.slice(0, old.valueStart + same) + kept[0] + changed + kept[1] + tag.slice(old.valueEnd - rest);
}
