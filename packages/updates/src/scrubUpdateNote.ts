import { homedir, userInfo } from 'node:os';
import { basename } from 'node:path';
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';

const longest = 120;
const gone = '<x>';

/** Whatever could be a name, a path or an address of the person's. */
const personal = [
  /(['"`]).*?\1/g,
  /\b[a-z]:[\\/][^'"`]*/gi,
  /\\\\[^'"`]*/g,
  /\/(?:Users|home|root|var|tmp|private|Volumes|mnt|opt)\b[^'"`]*/g,
  /\b[a-z][a-z\d+.-]*:\/\/\S*/gi,
];

/** Plain words, codes and small numbers. */
const harmless = /^\(?(?:[a-z]{1,24}|[A-Z][A-Z\d_]{2,30}|\d{1,7})[,.:;)]*$/;

/** The names that this computer knows the person by. */
function ownNames(): string[] {
  try {
    return [userInfo().username, basename(homedir())];
  } catch {
    return [];
  }
}

/** What of a failure's text may leave this computer: its first line, without anything that could name the person. */
export function scrubUpdateNote(text: unknown, names: readonly string[] = ownNames()): string | undefined {
  if (typeof text !== 'string') return undefined;
  let line = text.split('\n')[0]!;
  for (const name of names) if (name.length > 1) line = line.replaceAll(new RegExp(escapePattern(name), 'gi'), gone);
  for (const pattern of personal) line = line.replaceAll(pattern, gone);
  const words = line.split(/\s+/).filter(Boolean);
  const kept = words.map((word) => (harmless.test(word) ? word : gone));
  const note = kept
    .filter((word, index) => word !== gone || kept[index - 1] !== gone)
    .join(' ')
    .slice(0, longest)
    .trim();
  return /[a-z\d]/i.test(note.replaceAll(gone, '')) ? note : undefined;
}
