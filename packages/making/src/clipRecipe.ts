import type { CreationRequest, MadeFile } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir, stat } from 'node:fs/promises';

/** A clip is known by its size and content, under whatever name. */
const folder = `${sideFolder}/recipes`;

/** Notes how a clip was made, so that the same or a better one can be made again with its seed. */
export async function keepClipRecipe(
  project: Folder,
  { bytes, sha }: MadeFile,
  made: { request: CreationRequest; video_id: string; seed: unknown },
): Promise<void> {
  const { seed, ...rest } = made;
  const recipe = { kind: 'clip', ...rest, ...(Number.isInteger(seed) && { seed }) };
  await writeJsonInside(project, `${folder}/${bytes}-${sha}.json`, recipe);
}

/** Where it is written down how a file was made; nothing for what was filmed. */
export async function clipRecipeOf(
  project: Folder,
  file: ProjectPath,
): Promise<{ kind: 'clip'; path: ProjectPath } | undefined> {
  const names = await unlessMissing(readdir(await insideProject(project, folder)), [] as string[]);
  if (!names.length) return undefined;
  const clip = await insideProject(project, file);
  const size = (await unlessMissing(stat(clip)))?.size;
  // Reading footage takes long: only what has the size of a made clip is read.
  if (size === undefined || !names.some((name) => name.startsWith(`${size}-`))) return undefined;
  const name = `${size}-${await hashFile(clip, size)}.json`;
  return names.includes(name) ? { kind: 'clip', path: `${folder}/${name}` } : undefined;
}
