/*
 * Repairs pages whose media have been moved. The recorded relinks are first narrowed to those that
 * hold on disk, then each page is read and its references are compared with them, decoded and
 * resolved from the project's root. Only pages whose text changes become writes, which are
 * returned and not carried out here.
 */
import {
  decodePath,
  folderOf,
  isRelativeReference,
  rebaseReference,
  resolveProjectPath,
} from '@vantora/core/compile/assetPaths.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { hasMedia, readRelinks, type Relinks } from './relinks.ts';

const attributes = ['src', 'href', 'poster', 'data-lottie-src'];

/** The project's pages that name media at a place where it no longer is, with the new place in them. */
export async function planMovedFiles(project: Folder, pages: readonly ProjectPath[]): Promise<FileWrite[]> {
  const moved: Relinks = {};
  for (const [from, to] of Object.entries(await readRelinks(project))) {
    const isGone = !from.startsWith('renders/') && !(await hasMedia(project, from));
    // The old place must be empty and the new one filled; a file that is back where it was keeps
    // its references.
    if (to && isGone && (await hasMedia(project, to))) moved[from] = to;
  }
  if (Object.keys(moved).length === 0) return [];
  const writes = pages.map(async (path): Promise<FileWrite[]> => {
    const before = (await readInside(project, path)).toString('utf8');
    const after = renameReferences(before, path, moved);
    return after === before ? [] : [{ path, before, after }];
  });
  return (await Promise.all(writes)).flat();
}

/** Changes the addresses alone; quotes, queries, fragments and everything else stay as they were written. */
export function renameReferences(html: string, page: ProjectPath, moved: Relinks): string {
  const source = openSource(html);
  const folder = folderOf(page);
  for (const element of elementsIn(source.page.documentElement)) {
    // Elements that the parser adds by itself, such as a missing `head`, have no place in the text
    // to edit.
    if (!element.sourceCodeLocation) continue;
    for (const name of attributes) {
      const written = element.getAttribute(name)?.trim() ?? '';
      if (!isRelativeReference(written)) continue;
      // `clip.mp4?v=2#t=5` gives `clip.mp4`; the rest is never touched.
      const [address = ''] = written.split(/[?#]/, 1);
      const path = resolveProjectPath(folder, address);
      const place = path !== null && moved[decodePath(path)];
      if (!place) continue;
      const relative = rebaseReference(place, { from: '', to: folder });
      const renamed = address.includes('%') ? encodeURI(relative) : relative;
      // The space before the name keeps `src` from matching inside `data-lottie-src`.
      const value = new RegExp(`(\\s${name}\\s*=\\s*["']?\\s*)${escapeForPattern(address)}`, 'i');
      // A function as replacement, because a `$` in a file name would have a meaning in a
      // replacement string.
      source.editTag(element, (tag) => tag.replace(value, (_, before: string) => before + renamed));
    }
  }
  return source.text();
}

const escapeForPattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
