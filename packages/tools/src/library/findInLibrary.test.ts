/*
 * Checks the search of the media library on three small files kept in a temporary folder, with a
 * stub in place of the step that copies finds into the film. It covers words, limit, no match and
 * a stopped turn, in that order, as the stop can't be undone.
 */
import { createMediaLibrary } from '@vantora/media/mediaLibrary.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findInLibrary } from './findInLibrary.ts';

test('a file of the library comes into the film when all words fit it, and none once the turn has ended', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'library-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const library = createMediaLibrary(join(folder, 'kept'));
  for (const [at, [name, description]] of [
    ['car.png', 'A red one'],
    ['house.png', 'Red as well'],
    ['song.mp3', ''],
  ].entries()) {
    const file = join(folder, name!);
    await writeFile(file, name!);
    await library.keep(file, { sha: String(at).repeat(64), name: name!, description: description! });
  }
  const stop = new AbortController();
  const find = async (query?: string, limit = 3) =>
    findInLibrary(
      {
        library,
        bringIn: async ({ files }) => ({
          files: files.map(({ name }) => ({ relPath: `assets/${basename(name)}` }) as never),
          notes: [],
        }),
      },
      { query, limit },
      { project: '/film', signal: stop.signal },
    );
  // "red" is in the description and "CAR" in the name, whatever the case. The house has only the
  // first word, so it stays out.
  expect((await find('red CAR')).found).toEqual([{ path: 'assets/car.png', kind: 'image', description: 'A red one' }]);
  expect((await find(undefined, 2)).found).toHaveLength(2);
  expect((await find('blue')).answer).toBe('Nothing in the media library matches "blue".');
  stop.abort();
  // "red" fits two files, so the rejection comes from the stop and not from an empty search.
  await expect(find('red')).rejects.toThrow('no more library files were saved');
});
