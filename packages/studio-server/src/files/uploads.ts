/*
 * Brings the files of a sent form into a project in two steps. receiveUpload streams each one into
 * a fresh folder below the side folder, and placeUpload then checks films and sounds with ffprobe
 * and gives what passes a free name. The Received records carry name and place from one to the
 * other. After a success the folder stays until the caller runs `end`, which must wait until the
 * files are placed; a failed receive clears it by itself.
 */
import { MEDIA_IMPORT_BYTES } from '@vantora/core/limits.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import busboy from 'busboy';
import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { placeFree } from './placeFree.ts';
import { isProtected, sideFolder } from './projectFiles.ts';

/** A file of a form that has arrived whole, beside the film. */
export interface Received {
  name: string;
  file: string;
  /** Larger than what may be imported. */
  isCut: boolean;
}

/**
 * `uploaded` holds the final paths, which can differ from the names sent. `skipped` are files too
 * large, bound for a protected folder or left without a free name. What is in `unchecked` has been
 * placed all the same and stands in `uploaded` too.
 */
export interface UploadResult {
  uploaded: ProjectPath[];
  skipped: string[];
  invalid: { name: string; reason: string }[];
  unchecked: { name: string; reason: string }[];
}

const videoName = /\.(?:mp4|m4v|mov|webm|mkv|avi)$/i;
const audioName = /\.(?:mp3|wav|m4a|aac|ogg|opus|flac|aiff?)$/i;

/** Streams the files of a form to the project's own disk; a film of some gigabytes never passes through memory. */
export async function receiveUpload(
  project: Folder,
  request: Request,
): Promise<{ files: Received[]; end: () => Promise<void> }> {
  const incoming = await mkdirInside(project, `${sideFolder}/incoming/${randomUUID()}`);
  const end = () => rm(incoming, { recursive: true, force: true });
  const files: Received[] = [];
  const writing: Promise<void>[] = [];
  try {
    const form = busboy({
      headers: { 'content-type': request.headers.get('content-type') ?? '' },
      limits: { fileSize: MEDIA_IMPORT_BYTES },
      defParamCharset: 'utf8',
      preservePath: true,
    });
    form.on('file', (_field, content, { filename }) => {
      // Of a sent path only the last part stays: "clips/day1/boat.mp4" becomes "boat.mp4".
      const name = (filename ?? '').split(/[/\\]/).at(-1)!.normalize('NFC');
      // A file that is passed over must still be read to its end, or the form would never finish.
      // It shows up in no result.
      if (name === '' || name.includes('\0') || name.includes('..')) return void content.resume();
      // On disk the file is called by its number, so two files of one name do not meet here.
      const received = { name, file: join(incoming, String(files.length)), isCut: false };
      files.push(received);
      // At the limit the stream just ends and the write succeeds, so this flag alone tells that
      // the file is not whole.
      content.on('limit', () => (received.isCut = true));
      const written = pipeline(content, createWriteStream(received.file, { flags: 'wx' }));
      // On a full disk the form would wait for ever for its file to be read.
      written.catch((failure: Error) => form.destroy(failure));
      writing.push(written);
      return undefined;
    });
    await pipeline(Readable.fromWeb(request.body as Parameters<typeof Readable.fromWeb>[0]), form);
    // The form can be through before the last bytes are written.
    await Promise.all(writing);
    return { files, end };
  } catch (failure) {
    // Writes still under way must end first, or they could put files into the folder while it is
    // being removed.
    await Promise.allSettled(writing);
    await end();
    // What the system says has a code; all else is said of the form.
    if (codeOf(failure) !== undefined) throw failure;
    throw Object.assign(new Error('The files did not arrive whole. Send them again.', { cause: failure }), {
      status: 400,
    });
  }
}

type Checked = { ok: true; unchecked?: string } | { ok: false; reason: string };

/** Whether a file is what its name says. */
async function checkUploadedMedia(file: string, name: string): Promise<Checked> {
  // The name decides what is looked for: a "boat.mp4" with sound alone is turned away, while a
  // "notes.txt" passes without a probe.
  const wanted = videoName.test(name) ? 'video' : audioName.test(name) ? 'audio' : undefined;
  if (!wanted) return { ok: true };
  try {
    if ((await probe(file))[wanted]) return { ok: true };
    return { ok: false, reason: `The file holds no ${wanted === 'video' ? 'picture' : 'sound'}.` };
  } catch (failure) {
    // A probe that never started says nothing about the file; any other failure counts against it.
    const didNotStart = failure instanceof Refusal || (failure instanceof MediaFailure && failure.reason === 'missing');
    if (!didNotStart) return { ok: false, reason: 'ffprobe failed to read the media file' };
    const named = process.env.VANTORA_FFPROBE_PATH;
    return named
      ? { ok: false, reason: `VANTORA_FFPROBE_PATH names "${named}", which cannot run: fix it or unset it` }
      : { ok: true, unchecked: 'ffprobe is not available, so the file was not checked.' };
  }
}

/** Gives the received files their place, each under a name that is free. */
export async function placeUpload(
  project: Folder,
  folder: ProjectPath,
  files: readonly Received[],
): Promise<UploadResult> {
  const result: UploadResult = { uploaded: [], skipped: [], invalid: [], unchecked: [] };
  for (const { name, file, isCut } of files) {
    const wanted = folder ? `${folder}/${name}` : name;
    if (isCut || isProtected(wanted)) {
      result.skipped.push(name);
      continue;
    }
    const checked = await checkUploadedMedia(file, name);
    if (!checked.ok) {
      result.invalid.push({ name, reason: checked.reason });
      continue;
    }
    // Files are placed one after another, so two of the same name in one form get different paths.
    const path = await placeFree(project, wanted, file);
    if (path === undefined) {
      result.skipped.push(name);
      continue;
    }
    result.uploaded.push(path);
    if (checked.unchecked)
      result.unchecked.push({ name: path.slice(path.lastIndexOf('/') + 1), reason: checked.unchecked });
  }
  return result;
}
