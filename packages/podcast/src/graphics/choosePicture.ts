/*
 * Brings a chosen picture or video into the project. One function refuses what is no such file,
 * the other copies it under a plain name and returns its project path; the copying does not test
 * the kind, so the check has to come first.
 */
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { copyFile, constants, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';

const picturesFolder: ProjectPath = 'assets/pictures';
const mostCopies = 999;

export async function checkPictureFile(file: string): Promise<void> {
  const facts = await stat(file).catch(() => undefined);
  if (!facts?.isFile()) throw new Refusal('That file is gone. Choose another one.');
  const kind = kindOf(file);
  if (kind !== 'image' && kind !== 'video') throw new Refusal('That is no picture or video. Choose another file.');
}

/** Copies the file into the project; nothing there is ever replaced. */
export async function takePicture(project: Folder, file: string): Promise<ProjectPath> {
  const ending = extname(file).toLowerCase();
  // Decomposed accents become hyphens like other characters: "Été 1" turns into "E-te-1". If
  // nothing is left, the name is "picture".
  const name =
    basename(file, extname(file))
      .normalize('NFKD')
      .replaceAll(/[^\w.-]+/g, '-')
      .replaceAll(/^[.-]+|[.-]+$/g, '')
      .slice(0, 60) || 'picture';
  const folder = await mkdirInside(project, picturesFolder);
  for (let copy = 1; copy <= mostCopies; copy++) {
    // The first copy has no number; the next ones end in -2, -3 and so on.
    const taken = `${name}${copy > 1 ? `-${copy}` : ''}${ending}`;
    try {
      // The exclusive flag makes the copy itself fail on a taken name, so no other writer can slip
      // in between a test and the copy.
      await copyFile(file, join(folder, taken), constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
      return `${picturesFolder}/${taken}`;
    } catch (failure) {
      // Only a taken name leads to the next number; a full disk, for instance, ends the attempt.
      if ((failure as NodeJS.ErrnoException).code !== 'EEXIST') throw failure;
    }
  }
  throw new Refusal('This project has too many pictures of that name. Rename the file.');
}
