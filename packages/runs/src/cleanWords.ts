import { homedir } from 'node:os';
import { isAbsolute, relative, sep } from 'node:path';

import { withoutCards } from './cards/markedBlocks.ts';

/** Blocks that the app reads as cards or that programs exchange; the person never sees them as text. */
const hiddenBlocks = /<(system-reminder|app_context|app_rules|vantora-[a-z-]+)>[\s\S]*?(?:<\/\1>|$)/g;

/** What the agent says to the person, as Markdown. */
export function cleanAnswer(text: string): string {
  return withoutCards(text.replace(hiddenBlocks, '')).trim();
}

/** One line for small places: without marks of Markdown. */
export function cleanLine(text: string, most = 80): string {
  const line = cleanAnswer(text)
    .split('\n')
    .map((part) => part.replace(/^[#>\s*-]+|[*`_]{1,3}(?=\S)|(?<=\S)[*`_]{1,3}/g, '').trim())
    .find(Boolean);
  return line && line.length > most ? `${line.slice(0, most - 1).trimEnd()}…` : (line ?? '');
}

/** Paths within a text, told from the project's folder or from the person's home. */
export function shortenPaths(text: string, project: string): string {
  return text.replaceAll(`${project}${sep}`, '').replaceAll(project, '.').replaceAll(homedir(), '~');
}

/** A file of the project by its path in it; others stay as they are. */
export function projectPathOf(file: string, project: string): string {
  if (!isAbsolute(file)) return file.replace(/^\.\//, '');
  const inside = relative(project, file);
  return inside && !inside.startsWith('..') && !isAbsolute(inside)
    ? inside.split(sep).join('/').normalize('NFC')
    : file;
}
