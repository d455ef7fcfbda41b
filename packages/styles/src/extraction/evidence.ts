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
const mostChatLines = 40;

/**
 * What a claim refers to: "index.html:10-14, 30" are lines of the film, "L212" or "L212-215" are lines of the chats, anything else the
 * id of a picture in them.
 */
export function resolveEvidence(
  reference: string,
  { files, images, lines }: EvidenceSources,
): { entry: string; image?: string } {
  const [, path, places] = /^([^:]*\.[^:]+):\s*(\d[\d\s,–-]*)$/.exec(reference) ?? [];
  if (path !== undefined)
    return { entry: `[${reference}]${asFound(readCitedLines(files, path.trim(), places!), 'file not found')}` };
  const [, first, last = first] = /^L(\d+)(?:[-–]L?(\d+))?$/.exec(reference) ?? [];
  if (first !== undefined)
    return { entry: `[${reference}]${asFound(readChat(lines, Number(first), Number(last)), 'no such session line')}` };
  const image = images.get(reference);
  return image === undefined
    ? { entry: `[${reference}] unresolvable reference` }
    : { entry: `[${reference}] image attached`, image };
}

const asFound = (text: string | undefined, otherwise: string) => (text === undefined ? ` ${otherwise}` : `\n${text}`);

function readChat(lines: EvidenceSources['lines'], first: number, last: number): string | undefined {
  const end = Math.min(last, first + mostChatLines);
  const found = Array.from({ length: Math.max(0, end - first) + 1 }, (_, at) => lines.get(first + at) ?? []).flat();
  return found.length ? found.join('\n') : undefined;
}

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
