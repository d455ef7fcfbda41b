/*
 * Runs media:open on real files in a temporary project and checks which of them reach the system's
 * openPath.
 */
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { buildMediaFileHandlers, type MediaFileParts } from './mediaFileHandlers.ts';

test('the system is handed a render, but no program under the name of one', async () => {
  // The temporary folder may itself lie behind a link, so its real path is used for the comparison
  // at the end.
  const project = await realpath(await mkdtemp(join(tmpdir(), 'vantora-open-')));
  onTestFinished(() => rm(project, { recursive: true }));
  await mkdir(join(project, 'renders'));
  await writeFile(join(project, 'renders/film.mp4'), '\0\0\0 ftyp');
  // The name is that of a render, but the content starts like a shell script.
  await writeFile(join(project, 'renders/sent.mp4'), '#!/bin/sh');
  const opened: string[] = [];
  const { 'media:open': open } = buildMediaFileHandlers({
    projects: { open: { check: async () => project } },
    shell: { desktop: { openPath: async (file: string) => opened.push(file) } },
  } as unknown as MediaFileParts);
  await writeFile(join(project, 'renders/film.gif'), 'GIF89a');
  await open({} as never, project, 'renders/film.mp4');
  await open({} as never, project, 'renders/film.gif');
  // This message shows that the content was refused: a name that is no render would get another
  // text.
  await expect(open({} as never, project, 'renders/sent.mp4')).rejects.toThrow("isn't a video");
  // The refused file is absent, so the refusal came before the system was called.
  expect(opened).toEqual(['film.mp4', 'film.gif'].map((name) => join(project, 'renders', name)));
});
