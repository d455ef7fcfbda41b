/*
 * Finds the project files that an HTML page refers to and keeps the answers in one map for the
 * whole process, keyed by project and page. A call opens the page, compares its size and time with
 * the kept ones, and parses the text only when they differ.
 */
import { compositionRefs } from '@vantora/core/facts/compositionFacts.ts';
import { TEXT_FILE_BYTES } from '@vantora/core/limits.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { existsSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';

const mostPages = 500;
const known = new Map<string, { size: number; mtimeMs: number; paths: ProjectPath[] }>();

/** The project files that a page names, once for each time. It is read again only when it has changed; none where it is gone. */
export async function pageReferences(project: Folder, page: ProjectPath): Promise<readonly ProjectPath[]> {
  const file = await open(join(project, page)).catch(() => undefined);
  if (!file) return [];
  try {
    // Asking the open handle, not the path, ties these facts to the same file that is read below,
    // even if another takes its place meanwhile.
    const facts = await file.stat();
    if (!facts.isFile()) return [];
    const { size, mtimeMs } = facts;
    const key = `${project}\n${page}`;
    const kept = known.get(key);
    if (kept?.size === size && kept.mtimeMs === mtimeMs) return kept.paths;

    // References beyond TEXT_FILE_BYTES are not seen. Decoding stops at bytesRead, since a shorter
    // read leaves zeros in the buffer.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, TEXT_FILE_BYTES)));
    const html = buffer.toString('utf8', 0, bytesRead);
    const paths = compositionRefs(html, page, (path) => existsSync(join(project, path))).map(({ path }) => path);
    // Emptying the whole map at 500 entries bounds its memory; the other pages are merely parsed
    // again when next asked for.
    if (known.size >= mostPages) known.clear();
    known.set(key, { size, mtimeMs, paths });
    return paths;
  } finally {
    await file.close();
  }
}
