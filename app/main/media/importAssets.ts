/*
 * Carries handed files into a project in two phases. First `take` works through them one by one in
 * a private room under the side folder, copying or moving, converting and probing each, and its
 * `Taken` says whether a file lies staged or belongs to the project already. Then `place` runs
 * under a lock, compares content, gives new files a free name and hands the batch to
 * `writes.change`. A refused file becomes a note and the rest go on; a stop or any other failure
 * ends the whole import. The room is removed at the end either way.
 */
import { checkMedia } from '@vantora/agent-runtime/media/checkMedia.ts';
import { photoForPages } from '@vantora/agent-runtime/media/photoForPages.ts';
import type { HandedFile } from '@vantora/agent-runtime/media/readHandover.ts';
import { statedWebm } from '@vantora/agent-runtime/media/statedWebm.ts';
import { takeCopy, type CopyOptions } from '@vantora/agent-runtime/media/takeCopy.ts';
import { isConvertedVideo, videoAsMp4 } from '@vantora/agent-runtime/media/videoAsMp4.ts';
import { isWithin, unreadable } from '@vantora/agent-runtime/projects/unreadable.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { ImportAnswer, ImportedFile, ImportProgress } from '@vantora/studio-contracts/media/importRecords.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { hashFile, noteHash } from '@vantora/studio-server/files/hashing.ts';
import { footageBytes, isListed, listFiles, sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { mkdirInside, removeInside } from '@vantora/system/files/insideProject.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, join, posix, relative, sep } from 'node:path';
import { placeFree } from './placeFree.ts';
import { createSameContent } from './sameContent.ts';

export interface ImportRequest {
  project: Folder;
  files: readonly HandedFile[];
  /** "assets" unless given. */
  folder?: ProjectPath | undefined;
  step?: Partial<StepInfo> | undefined;
  signal?: AbortSignal | undefined;
  onProgress?: ((progress: Pick<ImportProgress, 'name' | 'at' | 'done'>) => void) | undefined;
}

export const assetsFolder = 'assets';
const incoming = `${sideFolder}/incoming`;
/**
 * One day. A room older than this is taken as abandoned by `sweep`.
 */
const leftoverMs = 24 * 60 * 60_000;

/** A file that lies ready beside the film, or one that the project has already. */
type Taken = { name: string; seconds: Seconds | null } & ({ staged: string } | { own: ProjectPath });

/**
 * Brings files into a project. All that takes long happens beside the film; then they get their places together, as one
 * step of the history. Equal content is kept once, and nothing is ever replaced.
 */
export async function importAssets(writes: ProjectWrites, request: ImportRequest): Promise<ImportAnswer> {
  const { project, folder = assetsFolder, files, signal, step } = request;
  const queue = await mkdirInside(project, incoming);
  await sweep(queue);
  // A random name keeps imports that run at the same time apart. Inside it each file gets a
  // numbered folder, so two files both called `a.png` do not meet.
  const room = join(queue, randomUUID());
  const notes: string[] = [];
  const taken: Taken[] = [];
  let refused: unknown;
  try {
    for (const [index, file] of files.entries()) {
      signal?.throwIfAborted();
      try {
        taken.push(await take(request, file, index, join(room, String(index)), (note) => notes.push(note)));
      } catch (failure) {
        // Checked before the failure is looked at: a stop must end the import and not turn into a
        // note about one file.
        signal?.throwIfAborted();
        const known = unreadable(file.file, failure);
        if (!(known instanceof Refusal)) throw known;
        // Only the first refusal is kept, for the case of a single file below.
        refused ??= known;
        notes.push(known.message);
      }
    }
    // One refused file throws its refusal, so the caller sees a failure. Several files that were
    // all refused give an empty answer, with one note for each.
    if (!taken.length) {
      if (refused && files.length === 1) throw refused;
      return { files: [], notes };
    }
    // The lock is on the queue folder, which all imports of this project share, so comparing and
    // naming happen for one import at a time. The `await` matters: without it the `finally` would
    // remove the room while `place` still reads from it.
    return await withFileLock(queue, () => place(), { kind: 'import' });
  } finally {
    await rm(room, { recursive: true, force: true }).catch((failure: unknown) => noteError(failure, 'importRoom'));
  }

  async function place(): Promise<ImportAnswer> {
    // Looks through the whole top folder, not just the target: for `assets/music` everything under
    // `assets/` is compared. The slash at the end keeps `assets2/a.png` out.
    const below = (path: ProjectPath) => isListed(path) && `${path}/`.startsWith(`${folder.split('/')[0]}/`);
    const there = await listFiles(project, below);
    const same = createSameContent(there.map(({ path, size }) => ({ path: join(project, path), size })));
    const equals: (string | undefined)[] = [];
    // One entry for each taken file, in the same order, as `work` looks them up by index. A file
    // of the project stands for itself and needs no comparing.
    for (const one of taken) equals.push('own' in one ? join(project, one.own) : await same.find(one.staged));
    // The last place where a stop is heeded here; after it the files get their places.
    signal?.throwIfAborted();

    // From staged path to place in the project. It lives outside `work` because the `catch` below
    // needs it to take back what was placed.
    const made = new Map<string, ProjectPath>();
    const work = async () => {
      const results: ImportedFile[] = [];
      for (const [index, { name, seconds, ...one }] of taken.entries()) {
        const equal = equals[index];
        // An equal file is either one staged earlier in this batch, found in `made`, or one of the
        // project. If `a.png` and `b.png` are the same and new, `a.png` is placed as
        // `assets/a.png`, and `b.png` gets that path too.
        let path = equal === undefined ? undefined : (made.get(equal) ?? pathInside(project, equal));
        // True only for what the project had before this import. In the example above `b.png`
        // shares a path but is not marked as existing.
        const existing = path !== undefined && !made.has(equal!);
        if (path === undefined && 'staged' in one) {
          path = await placeFree(project, posix.join(folder, name), one.staged);
          made.set(one.staged, path);
        }
        results.push({ relPath: path!, kind: kindOf(path!), durationSeconds: seconds, ...(existing && { existing }) });
      }
      // Only newly placed files are named as changed; files the project had already are left out.
      return { result: results, paths: [...made.values()] };
    };
    try {
      // `step` is spread last, so a label given by the caller takes the place of "Imported media".
      const { result } = await writes.change(project, { label: 'Imported media', ...step }, [], work);
      return { files: result, notes };
    } catch (failure) {
      // If a later file cannot be placed or the step fails, the files already placed are removed
      // again, so no half import stays in the film.
      for (const path of made.values()) await removeInside(project, path);
      throw failure;
    }
  }
}

/**
 * Gets one file ready without touching the film. A listed file of the project is only probed and
 * stays where it is; anything else lands in `room` and is converted if its kind asks for it.
 * Failures go to the caller, which decides between a note and the end of the import.
 */
async function take(
  { project, files, signal, onProgress }: ImportRequest,
  { file, name, movable }: HandedFile,
  index: number,
  room: string,
  note: (sentence: string) => void,
): Promise<Taken> {
  // Progress is that of the whole batch: the second of four files, half done, gives (1 + 0.5) / 4
  // = 0.375. Copying and converting each run through the same share.
  const tell = (at: ImportProgress['at'], done = 0) =>
    onProgress?.({ name: basename(name), at, done: (index + done) / files.length });
  tell('copying');
  const own = isWithin(project, file) ? pathInside(project, file) : undefined;
  if (own !== undefined && isListed(own))
    return { name, own, seconds: (await checkMedia(file, signal))?.seconds ?? null };

  await mkdir(room, { recursive: true });
  // `name` may hold folders, but the room is flat. The folders come back in the returned name.
  const source = join(room, basename(name));
  if (movable) await rename(file, source);
  else await copy(source);
  const converted = join(room, 'converted');
  // A folder of its own, so that a converted file may bear the same name as its source.
  await mkdir(converted);
  // `undefined` means nothing was converted, and the source itself goes into the film.
  const staged = (await convert(source, converted)) ?? source;
  const facts = await checkMedia(staged, signal);
  // Folders come from the handed name, the last part from the staged file. With `shots/a.mov`
  // staged as `a.mp4` the result is `shots/a.mp4`, so the ending fits the content.
  return { name: posix.join(posix.dirname(name), basename(staged)), staged, seconds: facts?.seconds ?? null };

  async function copy(to: string): Promise<void> {
    // Set only for files larger than `footageBytes`. `onBegin` hands on a branch that swallows
    // errors, so a hash that fails while the copy fails too does not go unhandled; the original
    // promise is awaited after the copy and still throws.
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
    // The hash was read from the source but is noted for the copy, which is why this waits until
    // the copy has succeeded.
    if (hash) await noteHash(to, await hash);
  }

  async function convert(from: string, to: string): Promise<string | undefined> {
    if (isConvertedVideo(from)) {
      tell('converting');
      return videoAsMp4(from, to, { signal, onProgress: (done) => tell('converting', done) });
    }
    // A picture that cannot be converted is no reason to refuse it: the failure is reported, the
    // person gets a note, and the unconverted source is used.
    if (kindOf(from) === 'image')
      return photoForPages(from, to, signal).catch((failure: unknown) => {
        signal?.throwIfAborted();
        noteError(failure, 'photoForPages');
        note(`${basename(name)} could not be converted, so the film may not show it.`);
        return undefined;
      });
    return statedWebm(from, to, signal);
  }
}

/**
 * Project paths use forward slashes on every system: `assets\a.png` below the project becomes
 * `assets/a.png`.
 */
const pathInside = (project: Folder, file: string): ProjectPath => relative(project, file).split(sep).join('/');

/** What an import has left whose process was ended. */
async function sweep(queue: string): Promise<void> {
  for (const name of await readdir(queue)) {
    // A room may vanish between the listing and this call when another import finishes. It is then
    // skipped.
    const facts = await stat(join(queue, name)).catch(() => undefined);
    if (facts && Date.now() - facts.mtimeMs > leftoverMs) await rm(join(queue, name), { recursive: true, force: true });
  }
}
