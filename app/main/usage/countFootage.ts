/*
 * Turns a finished call that brought media in into one `desktop_footage_added` report. `addedBy`
 * translates each channel's own arguments and answer into one common shape, `describe` gives its
 * paths a kind and a size, and `readAll` probes a limited number of the results. The report is
 * built from both the described files and the probed facts, so description has to come first.
 * `countFootage` returns at once and queues this work behind the previous call's; what fails there
 * goes to `noteError` instead of the caller.
 */
import { askFfprobe } from '@vantora/ffmpeg/probe.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { type FootageFacts, footageEntries, footageFacts } from '@vantora/footage/added/footageFacts.ts';
import { type AddedFile, handedFormats, summarizeFootage } from '@vantora/footage/added/summarizeFootage.ts';
import { listRecordings } from '@vantora/podcast/session/sessionFiles.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { ImportAnswer } from '@vantora/studio-contracts/media/importRecords.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { stat } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import type { CallReport } from '../bridge/registry.ts';

interface Added {
  via: string;
  handed?: unknown[];
  dir?: Folder;
  files?: { path: string; existing?: boolean }[];
}

/** A large card must not hold the figures for long. */
const mostRead = 24;
/**
 * Applies to each ffprobe call separately, so a full batch of `mostRead` slow files can take up to
 * 24 of these limits.
 */
const longestRead = 5000;
/**
 * The only values of `via` accepted from a call's options. Other text falls back to the channel's
 * usual value, which keeps free text out of the report.
 */
const ways = ['picked', 'dropped', 'pasted', 'library', 'home', 'podcast', 'edit-footage', 'media-picker'];

/**
 * One answer entry can stand for several files: with `copiedPaths` of `a/1.mov` and `a/2.mov` it
 * gives two, both carrying the entry's `existing`. `relPath` counts only where `copiedPaths` is
 * null or undefined; an empty list gives no file.
 */
const importedBy = (dir: Folder, answer: unknown) =>
  ((answer as ImportAnswer | undefined)?.files ?? []).flatMap(({ copiedPaths, existing = false, relPath }) =>
    (copiedPaths ?? [relPath]).map((path) => ({ path: join(dir, path), existing })),
  );

/** Which media a call has brought in; nothing for other calls. */
async function addedBy(channel: string, args: readonly unknown[], answer: unknown): Promise<Added | undefined> {
  // This order of arguments fits the import channels. `projects:createFromMedia` has its list in
  // first place and takes the folder from the answer, so `dir` must not be used for it.
  const [dir, second, options] = args as [Folder, unknown, { via?: string } | undefined];
  const into = (via: string, handed: unknown[] = []): Added => ({ via, handed, dir, files: importedBy(dir, answer) });
  const asked = (usual: string) => (ways.includes(options?.via ?? '') ? options!.via! : usual);
  const list = (value: unknown) => (Array.isArray(value) ? value : []);
  switch (channel) {
    case 'assets:import':
      return into(asked('picked'), list(second));
    case 'assets:importDropped':
      return into(asked('dropped'), list(second));
    case 'assets:importBytes':
      return into('pasted', [(second as { name?: unknown } | undefined)?.name]);
    case 'clipboard:importPaste':
      return into('pasted');
    case 'media:libraryImport':
      return into('library');
    case 'projects:createFromMedia': {
      const handed = list(args[0]).map((item) => (typeof item === 'string' ? item : (item as { name: string }).name));
      // Items handed over by bare name have no place on disk to look at. They still count towards
      // the formats: of `/a/x.mov` and `clip.mp4` both stay in `handed`, but only the first
      // becomes a file.
      const files = handed.filter((path) => isAbsolute(path)).map((path) => ({ path }));
      return { via: 'home', handed, dir: (answer as { path: Folder }).path, files };
    }
    case 'podcast:start': {
      const { only, resume, workflow } = (args[2] ?? {}) as { only?: unknown; resume?: unknown; workflow?: unknown };
      // A resumed session brings no new recordings, and without a folder there is nothing to list.
      if (resume === true || typeof second !== 'string') return undefined;
      const isOwn = workflow === 'edit-footage';
      // `only` narrows the list just for the `edit-footage` workflow; for others the recordings
      // are listed without it.
      const rels = await listRecordings(second, isOwn ? only : undefined);
      return { via: isOwn ? 'edit-footage' : 'podcast', dir, files: rels.map((rel) => ({ path: join(second, rel) })) };
    }
    case 'assets:inspectDrop':
      // Only a drop without any media counts here. It has no files, so `countFootage` reports it
      // only if its formats include an unsupported video.
      return (answer as { mediaCount: number }).mediaCount === 0
        ? { via: 'dropped', handed: list(args[0]) }
        : undefined;
    default:
      return undefined;
  }
}

async function describe({ existing = false, path }: NonNullable<Added['files']>[number]): Promise<AddedFile[]> {
  const facts = await stat(path).catch(() => undefined);
  // Folders drop out through the empty list. A path that cannot be read stays in with 0 bytes, so
  // a file that has already gone is still counted.
  return facts?.isDirectory() ? [] : [{ path, existing, kind: kindOf(path), bytes: facts?.size ?? 0 }];
}

async function readAll(files: readonly AddedFile[]) {
  const facts: FootageFacts[] = [];
  let refused = 0;
  // Filtering comes before the cut, so pictures do not use up the places of videos and sound.
  for (const { kind, path } of files.filter((file) => ['video', 'audio'].includes(file.kind)).slice(0, mostRead))
    try {
      const answer = await askFfprobe(path, ['-show_entries', footageEntries], timeLimit(longestRead));
      facts.push(footageFacts(path, kind, answer));
    } catch (failure) {
      // Only a `MediaFailure` that carries a code counts as refused. After other failures the file
      // simply adds no facts, and the loop goes on with the next one.
      if (failure instanceof MediaFailure && failure.code !== null) refused++;
    }
  return { facts, refused };
}

/**
 * The tail of the queue. It is replaced by a promise that has already caught its failure, so one
 * failed count does not block those after it.
 */
let last: Promise<unknown> = Promise.resolve();

/** Tells in coarse figures what kind of media a call has brought in; no name, no path, no exact figure. */
export function countFootage({ args, channel, outcome, result }: CallReport): void {
  if (outcome !== 'resolved') return;
  const count = async () => {
    const added = await addedBy(channel, args, result);
    if (!added) return;
    const formats = handedFormats((added.handed ?? []).filter((path) => typeof path === 'string'));
    const files = (await Promise.all((added.files ?? []).map(describe))).flat();
    // Without files, an unsupported video is the one thing still worth a report.
    if (!files.length && !formats.unsupported_video) return;
    const key = added.dir === undefined ? {} : { project_key: projectIdOf(added.dir) };
    const figures = summarizeFootage(files, await readAll(files));
    track('desktop_footage_added', { via: added.via, ...key, ...formats, ...figures });
  };
  // One import after another: people go on working.
  last = last.then(count).catch((failure: unknown) => noteError(failure, 'countFootage'));
}
