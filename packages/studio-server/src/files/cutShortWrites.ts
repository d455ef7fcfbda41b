import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentVersion } from '@vantora/system/files/contentVersion.ts';
import { readInside, removeInside, writeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';
import { sideFolder } from './projectFiles.ts';

/** Stands for as long as several pages are being written. */
const noteFile = `${sideFolder}/writing.json`;
/** A project may be a stranger's, with its note: that reaches the film's pages alone. */
const page = z.string().regex(/^(?!\.)(?!.*[\\/]\.).+\.html?$/i);
const noteShape = z.array(z.object({ path: page, before: z.string(), afterVersion: z.string() }));

/** Runs `write` with a note of what the pages held before, for the case that the app ends between two of them. */
export async function withWriteNoted<Result>(
  project: Folder,
  writes: readonly { path: ProjectPath; now: Buffer | undefined; after: string | null }[],
  write: () => Promise<Result>,
): Promise<Result> {
  const note = writes.flatMap(({ path, now, after }) =>
    now && after !== null && page.safeParse(path).success
      ? [{ path, before: now.toString('utf8'), afterVersion: contentVersion(after) }]
      : [],
  );
  if (note.length < 2) return write();
  await writeJsonInside(project, noteFile, note);
  return write().finally(() => removeInside(project, noteFile));
}

const readNote = (project: Folder) =>
  readInside(project, noteFile)
    .then((text) => noteShape.parse(JSON.parse(text.toString('utf8'))))
    .catch(() => []);

export const pagesBeingWritten = async (project: Folder): Promise<ProjectPath[]> =>
  (await readNote(project)).map(({ path }) => path);

/** Where only some pages of a write got to the disk, they get their old text again. No write may be under way. */
export async function takeBackCutShortWrite(project: Folder): Promise<void> {
  const note = await readNote(project);
  const written = [];
  for (const one of note) {
    const now = await unlessMissing(readInside(project, one.path));
    if (now && contentVersion(now) === one.afterVersion) written.push(one);
  }
  if (written.length < note.length) for (const { path, before } of written) await writeInside(project, path, before);
  await removeInside(project, noteFile);
}
