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

function replaceAddress(text: string, from: string, to: string, isFolder: boolean): string {
  let changed = text;
  const done = new Set<string>();
  for (const spell of spellings) {
    const written = spell(from);
    if (done.has(written)) continue;
    done.add(written);
    // An address begins after a quote, a bracket, a blank or "=", and ends there too, or at its query or fragment.
    const end = isFolder ? '(?=/)' : `(?=["'\`)\\s?#,>]|&quot;|&#39;|$)`;
    const pattern = new RegExp(`(^|["'\`(=,\\s]|&quot;|&#39;)((?:\\./)?)${escapePattern(written)}${end}`, 'g');
    changed = changed.replace(pattern, (_, before: string, dot: string) => before + dot + spell(to));
  }
  return changed;
}

const relativeTo = (page: ProjectPath, path: ProjectPath) => posix.relative(posix.dirname(page), path);

/**
 * A page, style sheet or script after files have moved. Addresses lead from the text's own folder, or, as scenes are
 * often written, from the project's. `has` tells what the project held before.
 */
export function rewriteReferences(
  text: string,
  page: ProjectPath,
  moved: Moved,
  has: (path: ProjectPath) => boolean,
): string {
  const fromPage = relativeTo(page, moved.from);
  const changed = replaceAddress(text, fromPage, relativeTo(page, moved.to), moved.isFolder);
  const leadsElsewhere = has(posix.join(posix.dirname(page), moved.from));
  return fromPage === moved.from || leadsElsewhere
    ? changed
    : replaceAddress(changed, moved.from, moved.to, moved.isFolder);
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
      changed = replaceAddress(changed, before, after, false);
  }
  return changed;
}
