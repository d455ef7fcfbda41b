/*
 * Turns a handed file into something that pages can show and says where it lies. A file that the
 * project lists already is only checked and stays in its place. Any other is moved or copied into
 * `room`, converted into a folder beside it where its kind calls for that, and checked for its
 * length, each step working on the result of the one before.
 */
import { checkMedia } from '@vantora/agent-runtime/media/checkMedia.ts';
import { photoForPages } from '@vantora/agent-runtime/media/photoForPages.ts';
import type { HandedFile } from '@vantora/agent-runtime/media/readHandover.ts';
import { soundForPages } from '@vantora/agent-runtime/media/soundForPages.ts';
import { statedWebm } from '@vantora/agent-runtime/media/statedWebm.ts';
import { takeCopy, type CopyOptions } from '@vantora/agent-runtime/media/takeCopy.ts';
import { isConvertedVideo, videoAsMp4 } from '@vantora/agent-runtime/media/videoAsMp4.ts';
import { isWithin } from '@vantora/agent-runtime/projects/unreadable.ts';
import type { ImportProgress } from '@vantora/studio-contracts/media/importRecords.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { hashFile, noteHash } from '@vantora/studio-server/files/hashing.ts';
import { footageBytes, isListed } from '@vantora/studio-server/files/projectFiles.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { mkdir, rename } from 'node:fs/promises';
import { basename, extname, join, posix, relative, sep } from 'node:path';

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
  // Being inside the project is not enough: a file there that is not listed goes through `room`
  // like one from elsewhere.
  const own = isWithin(project, file) ? pathInside(project, file) : undefined;
  if (own !== undefined && isListed(own))
    return { name, own, seconds: (await checkMedia(file, signal))?.seconds ?? null };

  await mkdir(room, { recursive: true });
  const source = join(room, basename(name));
  // A rename takes the file from its old place and works only within one disk, so it is for files
  // that the giver lets go of; the others are copied and stay where they are.
  if (movable) await rename(file, source);
  else await copy(source);
  // Kept apart from `room`, so that a result with the same name cannot overwrite the source it is
  // read from. This mkdir throws when the folder exists, so two calls cannot share a `room`.
  const converted = `${room}-converted`;
  await mkdir(converted);
  const staged = (await convert(source, converted)) ?? source;
  const facts = await checkMedia(staged, signal).catch((failure: unknown) => {
    throw markFailure(failure, { stage: 'metadata' });
  });
  // The folder part comes from the given name, the rest from the file that was made: 'day1/a.mov'
  // converted to a.mp4 becomes 'day1/a.mp4'.
  return { name: posix.join(posix.dirname(name), basename(staged)), staged, seconds: facts?.seconds ?? null };

  async function copy(to: string): Promise<void> {
    // Stays undefined for files up to `footageBytes`. The empty catch below keeps a failed hash
    // from being an unhandled rejection while the copy still runs; awaiting `hash` after the copy
    // throws that failure all the same.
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
    // Read from the source but noted for the copy, so it has to wait until the copy is complete.
    if (hash) await noteHash(to, await hash);
  }

  // Undefined means that nothing new was made, and the caller then goes on with the source.
  async function convert(from: string, to: string): Promise<string | undefined> {
    if (isConvertedVideo(from)) {
      tell('converting');
      return videoAsMp4(from, to, { signal, onProgress: (done) => tell('converting', done) });
    }
    if (kindOf(from) === 'image')
      return photoForPages(from, to, signal).catch((failure: unknown) => {
        // A cancelled import has to end here; any other failure keeps the picture unconverted,
        // with a note for the person.
        signal?.throwIfAborted();
        noteError(failure, 'photoForPages', { extension: extname(from).toLowerCase() });
        note(`${basename(name)} could not be converted, so the film may not show it.`);
        return undefined;
      });
    if (kindOf(from) === 'audio')
      return soundForPages(from, to, { signal, onProgress: (done) => tell('converting', done) });
    return statedWebm(from, to, signal);
  }
}

/**
 * On Windows `relative` gives 'refs\a.mp4', which becomes 'refs/a.mp4', the form that project
 * paths have on each platform.
 */
export const pathInside = (project: Folder, file: string): ProjectPath => relative(project, file).split(sep).join('/');
