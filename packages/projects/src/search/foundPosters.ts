import type { Poster } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { createHash } from 'node:crypto';
import { lstat } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

import { HOVER_FRAMES, POSTER_FILE, hoverFileName, posterUrl } from '../pictures/posterRecord.ts';

/** Where a project carries its own pictures, as those of earlier versions do. */
const stillsWay = ['.vantora', 'stills'];

/** Pictures of projects that are not in Home. Nothing is captured for them: a stranger's film is not run unasked. */
export function createFoundPosters() {
  const known = new Map<string, { folder: string; home: string }>();

  /** The picture's file, when no link lies on the way from the home folder to it. */
  async function plainFile(folder: string, home: string, name: string) {
    if (!folder.startsWith(home + sep)) return undefined;
    let path = home;
    for (const part of [...relative(home, folder).split(sep), ...stillsWay]) {
      path = join(path, part);
      if (part === '..' || !(await lstat(path).catch(() => undefined))?.isDirectory()) return undefined;
    }
    const facts = await lstat(join(path, name)).catch(() => undefined);
    return facts?.isFile() ? { path: join(path, name), mtimeMs: facts.mtimeMs } : undefined;
  }

  return {
    async posterOf(folder: string, home: string): Promise<Poster> {
      const poster = await plainFile(folder, home, POSTER_FILE);
      if (!poster) return {};
      const id = `found-${createHash('sha256').update(folder).digest('hex').slice(0, 20)}`;
      known.set(id, { folder, home });
      const frames = Array.from({ length: HOVER_FRAMES }, (_, at) => plainFile(folder, home, hoverFileName(at + 1)));
      const hoverFrames = (await Promise.all(frames)).every(Boolean) ? HOVER_FRAMES : 0;
      return { posterPath: posterUrl(id), posterMtime: Math.floor(poster.mtimeMs), hoverFrames };
    },

    /** A picture of a folder that `posterOf` has named, checked once more. */
    async fileOf(id: string, name: string): Promise<string | undefined> {
      const place = known.get(id);
      return place && (await plainFile(place.folder, place.home, name))?.path;
    },
  };
}
