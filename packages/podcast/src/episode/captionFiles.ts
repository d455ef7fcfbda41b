import { isCaptionPage } from '@vantora/core/captions/captionPage.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

const folder = 'compositions';

type Kind = 'captions' | 'others';

/** The captions that the app has written, and the other scenes, which must stay. */
export async function captionFilesIn(project: Folder): Promise<Record<Kind, Record<ProjectPath, string>>> {
  const found = { captions: {}, others: {} } as Record<Kind, Record<ProjectPath, string>>;
  for (const name of (await unlessMissing(readdir(join(project, folder)))) ?? []) {
    if (!/^[^.].*\.html$/i.test(name)) continue;
    const path = `${folder}/${name}`;
    const html = String((await unlessMissing(readInside(project, path))) ?? '');
    found[/^captions-/i.test(name) && isCaptionPage(html) ? 'captions' : 'others'][path] = html;
  }
  return found;
}

/** Captions that neither the new page nor a scene of it shows. Names are compared as disks do that ignore case. */
export function leftoverCaptions(
  captions: readonly ProjectPath[],
  {
    html,
    files,
    others,
  }: { html: string; files: Record<ProjectPath, string | null>; others: Record<ProjectPath, string> },
): ProjectPath[] {
  const texts = [html, ...Object.values({ ...others, ...files })].join('\n').toLowerCase();
  const written = new Set(Object.keys(files).map((path) => path.toLowerCase()));
  // Scenes may name what lies beside them without the folder.
  const isShown = (path: ProjectPath) => texts.includes(path.slice(folder.length + 1).toLowerCase());
  return captions.filter((path) => !written.has(path.toLowerCase()) && !isShown(path)).toSorted();
}
