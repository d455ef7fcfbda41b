import { homedir } from 'node:os';
import { isAbsolute, relative, sep } from 'node:path';

import { withoutCards } from './cards/markedBlocks.ts';

/** Blocks that the app reads as cards or that programs exchange; the person never sees them as text. */
const hiddenBlocks = /<(system-reminder|app_context|app_rules|vantora-[a-z-]+)>[\s\S]*?(?:<\/\1>|$)/g;

/** What the agent says to the person, as Markdown. */
export function cleanAnswer(text: string): string {
  return withoutCards(text.replace(hiddenBlocks, '')).trim();
}

/** Around words: those within a name, such as "my_film" or "*.html", belong to it. */
const emphasis = [
  /(?<![\p{L}\p{N}*])(\*{1,3})(?![\s*])(.*?[^\s*])\1(?![\p{L}\p{N}*])/gu,
  /(?<![\p{L}\p{N}_])(_{1,3})(?![\s_])(.*?[^\s_])\1(?![\p{L}\p{N}_])/gu,
  /(?<!`)(`{1,3})(?!`)(.*?[^`])\1(?!`)/g,
];
/** Of headings, quotes and lists; or a whole line that only divides. */
const lineStart = /^\s*(?:(?:[#>]+|[*-]+)(?:\s+|$))+|^\s*`{3}.*$/;

/** One line for small places: without marks of Markdown. */
export function cleanLine(text: string, most = 80): string {
  const line = cleanAnswer(text)
    .split('\n')
    .map((part) => part.slice(0, 1000).replace(lineStart, ''))
    .map((part) => emphasis.reduce((words, marks) => words.replace(marks, '$2'), part).trim())
    .find(Boolean);
  // Also without half of a sign that was cut in two.
  return line && line.length > most ? `${line.slice(0, most - 1).replace(/[\s\uD800-\uDBFF]+$/, '')}…` : (line ?? '');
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
