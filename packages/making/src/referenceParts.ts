/*
 * Reads pictures of the project into base64 parts for a request, in the order of their paths, and
 * refuses the whole list if one has another ending or together they are too large.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { openInside } from '@vantora/system/files/insideProject.ts';
import { basename, extname } from 'node:path';

const pictureTypes: Record<string, string> = {
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
};
/** Of all of them; on the way they grow by a third. */
const mostBytes = 40 * 1024 * 1024;

export interface ReferencePart {
  type: 'base64';
  media_type: string;
  data: string;
}

/** The project's pictures as they travel inside a request. */
export async function referenceParts(project: Folder, paths: readonly ProjectPath[]): Promise<ReferencePart[]> {
  const parts: ReferencePart[] = [];
  // One allowance for all pictures: after one of 25 MB, a second of 25 MB is refused.
  let left = mostBytes;
  for (const path of paths) {
    const type = pictureTypes[extname(path).toLowerCase()];
    if (!type) throw new Refusal(`${path} is not one of: ${Object.keys(pictureTypes).join(', ')}.`);
    const file = await openInside(project, path);
    try {
      // The size is taken from the opened file before it is read, so a picture that is too large
      // never gets into memory.
      left -= (await file.stat()).size;
      if (left < 0) throw new Refusal(`${basename(path)} is too large to send. Use fewer or smaller pictures.`);
      parts.push({ type: 'base64', media_type: type, data: (await file.readFile()).toString('base64') });
    } finally {
      await file.close();
    }
  }
  return parts;
}
