/*
 * Runs preparePages on a real temporary project in which two pages name `sea.mp4`, while the
 * relinks say that it lies in `clips`. One page cannot be written, and the test expects the other
 * to be corrected all the same and the call to resolve.
 */
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { StudioService } from '../studio/studioService.ts';
import { createFilmPreparation } from './prepareFilm.ts';

test('a page that cannot be written keeps no other one from naming a moved file, and no film from being rendered', async () => {
  const project = await mkdtemp(join(tmpdir(), 'vantora-prepare-'));
  onTestFinished(() => rm(project, { recursive: true }));
  await Promise.all(['.vantora', 'clips'].map((folder) => mkdir(join(project, folder))));
  const page = '<video src="sea.mp4#t=1"></video>';
  await writeFile(join(project, 'clips/sea.mp4'), '');
  await writeFile(join(project, '.vantora/relinks.json'), '{"sea.mp4":"clips/sea.mp4"}');
  await writeFile(join(project, 'index.html'), page);
  // Latin-1 stores the last letter as the single byte E9, which is not valid UTF-8 on its own.
  await writeFile(join(project, 'about.html'), Buffer.from(`${page} caf\xE9`, 'latin1'));
  const log: string[] = [];
  const { preparePages } = createFilmPreparation({
    writes: createProjectWrites({ historyOf: async () => undefined }),
    histories: {} as StudioService['histories'],
    log: (line) => void log.push(line),
  });
  // The log line expected below comes from the page by page pass, which follows the failed
  // attempts to write both pages together.
  await preparePages(project, new AbortController().signal);
  expect(await readFile(join(project, 'index.html'), 'utf8')).toBe('<video src="clips/sea.mp4#t=1"></video>');
  expect(log).toEqual([
    expect.stringContaining('could not name a moved file in about.html: about.html is not saved as UTF-8'),
  ]);
});
