import { isCaptionPage } from '@vantora/core/captions/captionPage.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

const folder = 'compositions';

/** The pages whose names captions may have: those that the app has written, and others that must stay. */
export async function captionFilesIn(
  project: Folder,
): Promise<Record<'captions' | 'others', Record<ProjectPath, string>>> {
  const found = { captions: {}, others: {} } as Record<'captions' | 'others', Record<ProjectPath, string>>;
  for (const name of (await unlessMissing(readdir(join(project, folder)))) ?? []) {
    if (!/^captions-.*\.html$/i.test(name)) continue;
    const path = `${folder}/${name}`;
    const html = String(await readInside(project, path));
    found[isCaptionPage(html) ? 'captions' : 'others'][path] = html;
  }
  return found;
}

/** Captions that neither the new page nor a scene of it shows. Names are compared as disks do that ignore case. */
export function leftoverCaptions(
  captions: readonly ProjectPath[],
  { html, files }: { html: string; files: Record<ProjectPath, string | null> },
): ProjectPath[] {
  const texts = [html, ...Object.values(files)].join('\n').toLowerCase();
  const written = new Set(Object.keys(files).map((path) => path.toLowerCase()));
  return captions.filter((path) => !written.has(path.toLowerCase()) && !texts.includes(path.toLowerCase())).toSorted();
}
