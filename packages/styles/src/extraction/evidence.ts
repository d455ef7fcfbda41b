import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { numbered, type StyleListing } from './listProject.ts';

export interface EvidenceSources {
  files: StyleListing['files'];
  /** Lines of the chats by their number. */
  lines: ReadonlyMap<number, string>;
  /** Pictures of the chats by their id. */
  images: ReadonlyMap<string, string>;
}

const around = 3;

/**
 * What a claim refers to: "index.html:10-14, 30" are lines of the film, "L212" is a line of the chats, anything else the
 * id of a picture in them.
 */
export function resolveEvidence(
  reference: string,
  { files, images, lines }: EvidenceSources,
): { entry: string; image?: string } {
  const [, path, places] = /^([^:]*\.[^:]+):\s*(\d[\d\s,–-]*)$/.exec(reference) ?? [];
  if (path !== undefined)
    return { entry: `[${reference}]${asFound(readCitedLines(files, path.trim(), places!), 'file not found')}` };
  const line = /^L(\d+)$/.exec(reference)?.[1];
  if (line !== undefined) return { entry: `[${reference}]${asFound(lines.get(Number(line)), 'no such session line')}` };
  const image = images.get(reference);
  return image === undefined
    ? { entry: `[${reference}] unresolvable reference` }
    : { entry: `[${reference}] image attached`, image };
}

const asFound = (text: string | undefined, otherwise: string) => (text === undefined ? ` ${otherwise}` : `\n${text}`);

/** With a few lines before and after each place. */
function readCitedLines(files: EvidenceSources['files'], path: ProjectPath, places: string): string | undefined {
  const text = files.get(path);
  if (!text) return undefined;
  const cited = new Set<number>();
  for (const piece of places.split(/[\s,]+/)) {
    const [first, last = first] = piece.split(/[-–]/).map((number) => (number ? Number(number) : Number.NaN));
    if (!Number.isInteger(first) || !Number.isInteger(last)) continue;
    for (let at = Math.max(1, first! - around); at <= Math.min(text.length, last! + around); at++) cited.add(at);
  }
  return [...cited]
    .toSorted((a, b) => a - b)
    .map((at) => numbered(text[at - 1]!, at - 1))
    .join('\n');
}
