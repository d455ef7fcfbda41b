import { readPlain } from '@vantora/system/files/readPlain.ts';
import { hiddenFromMedia, isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** What a film is made of, in one word. The edit ids that an opening adds are no change, and footage is not read. */
export async function filmDigest(project: string): Promise<string> {
  return contentHash((await linesOf(project, '')).sort().join('\n'));
}

async function linesOf(project: string, folder: string): Promise<string[]> {
  const entries = await readdir(join(project, folder), { withFileTypes: true });
  const lines = entries.map(async (entry) => {
    const path = folder + entry.name;
    if (hiddenFromMedia(path)) return [];
    if (entry.isDirectory()) return linesOf(project, `${path}/`);
    if (!entry.isFile()) return [];
    if (/\.(?:html?|css|m?js|svg)$/i.test(path)) {
      const text = await readPlain(join(project, path));
      return [`${path}\0${contentHash(text.replaceAll(/ data-vna-id="[^"]*"/g, ''))}`];
    }
    return isMedia(path) ? [`${path}\0${(await stat(join(project, path))).size}`] : [];
  });
  return (await Promise.all(lines)).flat();
}
