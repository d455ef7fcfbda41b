/*
 * Brings one handed file to where the film can use it. A file that the project lists is only
 * measured; any other is moved or copied into the room, converted where pages need that, then
 * checked. Failures of copying and checking leave marked with their stage, while a failed
 * conversion or a file cut short only adds a note.
 */
import { isWithin } from '@vantora/system/files/unreadable.ts';
import type { ImportProgress } from '@vantora/studio-contracts/media/importRecords.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { hashFile, noteHash } from '@vantora/studio-server/files/hashing.ts';
import { footageBytes } from '@vantora/studio-server/files/fileFacts.ts';
import { isListed } from '@vantora/studio-server/files/projectFiles.ts';
import { makeFolders } from '@vantora/system/files/writeWhole.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { mkdir, rename } from 'node:fs/promises';
import { basename, join, posix, relative, sep } from 'node:path';
import { checkMedia } from './checkMedia.ts';
import { copyForPages } from './copyForPages.ts';
import type { HandedFile } from './readHandover.ts';
import { isCutShort } from './isCutShort.ts';
import { takeCopy, type CopyOptions } from './takeCopy.ts';
import { isConvertedVideo } from './videoAsMp4.ts';

/** A file that lies ready beside the film, or one that the project has already. */
export type Taken = { name: string; seconds: Seconds | null } & ({ staged: string } | { own: ProjectPath });

interface TakeParts {
  signal: AbortSignal | undefined;
  tell: (at: ImportProgress['at'], share?: number) => void;
  note: (sentence: string) => void;
}

/** Copies a file into `room`, on the project's disk, and makes of it what pages can show. */
export async function takeFile(
  { file, name, movable }: HandedFile,
  { project, room }: { project: Folder; room: string },
  { signal, tell, note }: TakeParts,
): Promise<Taken> {
  tell('copying');
  // A file inside the project that is not listed goes on like one from outside.
  const own = isWithin(project, file) ? pathInside(project, file) : undefined;
  if (own !== undefined && isListed(own))
    return { name, own, seconds: (await checkMedia(file, signal))?.seconds ?? null };

  await makeFolders(room);
  const source = join(room, basename(name));
  // Renaming works only within one file system, and the file is then gone from its old place.
  if (movable) await rename(file, source);
  else await copy(source);
  // A folder of its own, so that an output with the source's name cannot land on the source.
  // `mkdir` fails where it exists already: each file needs a fresh room.
  const converted = `${room}-converted`;
  await mkdir(converted);
  const staged = (await convert(source, converted)) ?? source;
  const facts = await checkMedia(staged, signal).catch((failure: unknown) => {
    throw markFailure(failure, { stage: 'metadata' });
  });
  // Asks the source, since a converted copy can look whole although its source was not. Where the
  // check itself fails, nothing is noted.
  if (await isCutShort(source).catch(() => false))
    note(`${basename(name)} ends too early: it was not copied or downloaded whole.`);
  // The folder of the given name stays, the ending follows the staged file: `day/a.mov` staged as
  // `a.mp4` becomes `day/a.mp4`.
  return { name: posix.join(posix.dirname(name), basename(staged)), staged, seconds: facts?.seconds ?? null };

  async function copy(to: string): Promise<void> {
    // Replaced at each beginning: when the file changed during the copy, `takeCopy` starts over,
    // and the hash of the earlier content must not be noted.
    let hash: Promise<string> | undefined;
    const options: CopyOptions = {
      signal,
      // The history wants it: read along with the copy, no edit has to wait for it later.
      onBegin: (size) => (hash = size > footageBytes ? hashFile(file, size) : undefined)?.catch(() => undefined),
      onProgress: (done) => tell('copying', done),
      onWaiting: () => tell('waiting'),
    };
    await takeCopy(file, to, options).catch((failure: unknown) => {
      throw markFailure(failure, { stage: 'copy' });
    });
    if (hash) await noteHash(to, await hash);
  }

  function convert(from: string, to: string): Promise<string | undefined> {
    if (isConvertedVideo(from)) tell('converting');
    return copyForPages(from, to, {
      signal,
      onProgress: (done) => tell('converting', done),
      onKept: () => note(`${basename(name)} could not be converted, so the film may not show it.`),
    });
  }
}

/**
 * Always with forward slashes, also on Windows. The file must lie within the project, or the path
 * begins with `..`.
 */
export const pathInside = (project: Folder, file: string): ProjectPath => relative(project, file).split(sep).join('/');
