/*
 * Reads project files into base64 parts for a request, one after another in the order given,
 * against one shared allowance of bytes. Pictures and recordings are checked against the followed
 * references and read as they are; videos are first encoded anew without sound. The first file
 * that does not fit refuses the whole call.
 */
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject, openInside } from '@vantora/system/files/insideProject.ts';
import { basename, extname } from 'node:path';
import { soundTypes } from '../uploads/soundTypes.data.ts';
import { pictureOnly } from './pictureOnlyCopy.ts';
import { refuseReference } from './referenceGuard.ts';

const types: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
  ...soundTypes,
};
/** Of all of them; on the way they grow by a third. */
const mostBytes = 40 * 1024 * 1024;
/**
 * Used when the caller names no limit of its own; `pictureOnly` refuses a longer video.
 */
const longestGuide: Seconds = 15;

export interface ReferencePart {
  type: 'base64';
  media_type: string;
  data: string;
}

/** The project's pictures, recordings and videos as they travel inside a request; videos as their picture alone. */
export async function referenceParts(
  project: Folder,
  paths: readonly ProjectPath[],
  { longest = longestGuide }: { longest?: Seconds } = {},
): Promise<ReferencePart[]> {
  const parts: ReferencePart[] = [];
  let left = mostBytes;
  for (const path of paths) {
    const name = basename(path);
    const isVideo = kindOf(path) === 'video';
    const type = isVideo ? 'video/mp4' : types[extname(path).toLowerCase()];
    if (!type) throw new Refusal(`${path} is not one of: ${Object.keys(types).join(', ')}.`);
    // Of a video only the movement is followed.
    if (!isVideo) await refuseReference(project, path);
    const bytes = isVideo
      ? await pictureOnly(await insideProject(project, path), name, longest)
      : await readWithin(project, path, left);
    // No bytes means that `readWithin` found the file too large; Infinity then pushes the
    // allowance below zero. A file that uses up exactly what is left still passes.
    left -= bytes?.length ?? Infinity;
    if (!bytes || left < 0) throw new Refusal(`${name} is too large to send. Use fewer or smaller files.`);
    parts.push({ type: 'base64', media_type: type, data: bytes.toString('base64') });
  }
  return parts;
}

async function readWithin(project: Folder, path: ProjectPath, most: number): Promise<Buffer | undefined> {
  const file = await openInside(project, path);
  try {
    // The size is looked at before reading, so a huge file never fills the memory.
    return (await file.stat()).size > most ? undefined : await file.readFile();
  } finally {
    await file.close();
  }
}
