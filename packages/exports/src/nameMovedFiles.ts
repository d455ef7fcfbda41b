import { decodePath, folderOf, isRelativeReference, resolveProjectPath } from '@vantora/core/compile/assetPaths.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { posix } from 'node:path';
import { hasMedia, readRelinks, type Relinks } from './relinks.ts';

const attributes = ['src', 'href', 'poster', 'data-lottie-src'];

/** The project's pages that name media at a place where it no longer is, with the new place in them. */
export async function planMovedFiles(project: Folder, pages: readonly ProjectPath[]): Promise<FileWrite[]> {
  const moved: Relinks = {};
  for (const [from, to] of Object.entries(await readRelinks(project))) {
    const isGone = !from.startsWith('renders/') && !(await hasMedia(project, from));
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
    if (!element.sourceCodeLocation) continue;
    for (const name of attributes) {
      const written = element.getAttribute(name)?.trim() ?? '';
      if (!isRelativeReference(written)) continue;
      const [address = ''] = written.split(/[?#]/, 1);
      const path = resolveProjectPath(folder, address);
      if (path === null || !Object.hasOwn(moved, decodePath(path))) continue;
      const place = moved[decodePath(path)]!;
      // A file's name may hold what would end the address, or the attribute.
      const plain = posix.relative(`/${folder}`, `/${place}`);
      const renamed = (address.includes('%') ? encodeURI(plain) : plain.replaceAll('%', '%25')).replace(
        /[#?"']/g,
        (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
      );
      source.editTag(element, (tag) => withValue(tag, name, renamed + written.slice(address.length)));
    }
  }
  return source.text();
}

function withValue(tag: string, name: string, value: string): string {
  const old = scanHtmlTags(tag)[0]?.attributes.find((attribute) => attribute.name === name);
  if (!old) return tag;
  const written = old.quote ? escapeAttribute(value, old.quote) : `"${escapeAttribute(value, '"')}"`;
  return tag.slice(0, old.valueStart) + written + tag.slice(old.valueEnd);
}
