import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { posix } from 'node:path';

/** A file or folder that lies elsewhere now. */
export interface Moved {
  from: ProjectPath;
  to: ProjectPath;
  isFolder: boolean;
}

type Spelling = (path: string) => string;

const forHtml: Spelling = (path) => path.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

/** The ways in which pages, style sheets and scripts write one address; the plain one last. */
const spellings: Spelling[] = [
  (path) => path.split('/').map(encodeURIComponent).join('/'),
  encodeURI,
  (path) => forHtml(encodeURI(path)),
  forHtml,
  (path) => path,
];

const escapePattern = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');

/** What stands before `name` in longer names of the project: "old " for "boat.png", where there is an "old boat.png". */
function beginningsOf(name: string, files: readonly ProjectPath[]): string[] {
  const longer = files.flatMap((file) => file.split('/')).filter((other) => other !== name && other.endsWith(name));
  return [...new Set(longer)].map((other) => other.slice(0, -name.length));
}

function replaceAddress(text: string, { from, to, isFolder }: Moved, files: readonly ProjectPath[]): string {
  let changed = text;
  const beginnings = beginningsOf(from.split('/')[0]!, files);
  const notOfLonger = beginnings.length ? `(?<!${beginnings.map(escapePattern).join('|')})` : '';
  const done = new Set<string>();
  for (const spell of spellings) {
    const written = spell(from);
    if (done.has(written)) continue;
    done.add(written);
    // An address begins after a quote, a bracket, a blank or "=", and ends there too, or at its query or fragment.
    const end = isFolder ? '(?=/)' : `(?=["'\`)\\s?#,>]|&quot;|&#39;|$)`;
    const pattern = new RegExp(
      `(^|["'\`(=,\\s]|&quot;|&#39;)((?:\\./)?)${notOfLonger}${escapePattern(written)}${end}`,
      'g',
    );
    changed = changed.replace(pattern, (_, before: string, dot: string) => before + dot + spell(to));
  }
  return changed;
}

const relativeTo = (page: ProjectPath, path: ProjectPath) => posix.relative(posix.dirname(page), path);

/**
 * A page, style sheet or script after files have moved. Addresses lead from the text's own folder, or, as scenes are
 * often written, from the project's. `files`: what the project held before.
 */
export function rewriteReferences(
  text: string,
  page: ProjectPath,
  moved: Moved,
  files: readonly ProjectPath[],
): string {
  const fromPage = { ...moved, from: relativeTo(page, moved.from), to: relativeTo(page, moved.to) };
  const changed = replaceAddress(text, fromPage, files);
  return fromPage.from === moved.from ? changed : rewriteFromTop(changed, page, moved, files);
}

/** Only the addresses that lead from the project's folder. */
export function rewriteFromTop(text: string, page: ProjectPath, moved: Moved, files: readonly ProjectPath[]): string {
  const beside = posix.join(posix.dirname(page), moved.from);
  const leadsElsewhere = files.some((file) => file === beside || file.startsWith(`${beside}/`));
  return leadsElsewhere ? text : replaceAddress(text, moved, files);
}

/** A text that has itself moved to another folder: its addresses go on leading to the same files. */
export function keepReferences(
  text: string,
  from: ProjectPath,
  to: ProjectPath,
  files: readonly ProjectPath[],
): string {
  if (posix.dirname(from) === posix.dirname(to)) return text;
  let changed = text;
  for (const file of files) {
    const [before, after] = [relativeTo(from, file), relativeTo(to, file)];
    const name = file.slice(file.lastIndexOf('/') + 1);
    // Where a file of the same path lies below the new folder, or the project's, nothing has to change.
    if (before !== after && (text.includes(name) || text.includes(encodeURI(name))))
      changed = replaceAddress(changed, { from: before, to: after, isFolder: false }, files);
  }
  return changed;
}
