/*
 * Downloads one file of a kit to disk, trusting the answer's declared type for the file's ending
 * and size limit. The status, type and announced size are checked before anything is written, and
 * the bytes are counted again as they arrive. One abort signal runs through the request and the
 * reading of the body, and fires when nothing has come for a while. What cannot be accepted throws
 * `KitFileRefusal`; other trouble, such as a full disk, throws a plain error.
 */
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { bodyOf } from '@vantora/system/http/request.ts';
import { createWriteStream } from 'node:fs';
import { mkdir, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Response } from 'undici';
import { KitFileRefusal, type KitMediaSource } from './kitMediaSource.ts';

const MiB = 2 ** 20;
/** What the disk keeps free for everybody else. */
const marginBytes = 200 * MiB;
const stallMs = 30_000;
/**
 * These statuses become a `KitFileRefusal`; another, such as 500, stays a plain error, so a caller
 * can tell the two apart.
 */
const gone = [403, 404, 410];

/** By type: the ending, and how large such a file may be. As much as a kit takes. */
const accepted: Record<string, [ending: string, mebibytes: number]> = {
  'image/png': ['png', 64],
  'image/jpeg': ['jpg', 64],
  'image/webp': ['webp', 64],
  'image/gif': ['gif', 64],
  'image/avif': ['avif', 64],
  'image/svg+xml': ['svg', 8],
  'image/x-icon': ['ico', 8],
  'image/vnd.microsoft.icon': ['ico', 8],
  'font/woff2': ['woff2', 64],
  'font/woff': ['woff', 64],
  'font/ttf': ['ttf', 64],
  'font/otf': ['otf', 64],
  'audio/mpeg': ['mp3', 256],
  'audio/wav': ['wav', 256],
  'audio/mp4': ['m4a', 256],
  'audio/aac': ['aac', 256],
  'audio/ogg': ['ogg', 256],
  'audio/flac': ['flac', 256],
  'video/mp4': ['mp4', 1024],
  'video/quicktime': ['mov', 1024],
  'video/webm': ['webm', 1024],
  'application/json': ['json', 256],
  'application/pdf': ['pdf', 256],
  'text/markdown': ['md', 256],
  'text/plain': ['txt', 256],
  'text/csv': ['csv', 256],
  'text/yaml': ['yaml', 256],
};
export const cachedEndings = new Set(Object.values(accepted).map(([ending]) => ending));

/** Files side by side: a kit has many small ones. */
export const inDownload = createSlots(4);

/**
 * Parameters and case are dropped: `Text/Plain; charset=utf-8` is looked up as `text/plain`.
 */
const typeOf = ({ headers }: Response) => (headers.get('content-type') ?? '').split(';')[0]!.trim().toLowerCase();

function checkAnswer(
  answer: Response,
  accepts: (type: string) => boolean,
  mostBytes: number,
): { ending: string; most: number; size: number } {
  if (!answer.ok) {
    const words = `answered ${answer.status}`;
    throw gone.includes(answer.status) ? new KitFileRefusal(words) : new Error(words);
  }
  const type = typeOf(answer);
  // `hasOwn` keeps a type such as `constructor` from finding something the object merely inherits.
  // A type not accepted gives an empty list, and so no ending.
  const [ending, mebibytes] = (accepts(type) && Object.hasOwn(accepted, type) && accepted[type]) || [];
  if (!ending || !mebibytes) throw new KitFileRefusal(type ? `is ${type}` : 'is untyped');
  if (!answer.body) throw new KitFileRefusal('came back empty');
  // Without the header the size is 0 and passes here; the count during the download then keeps the
  // limit.
  const size = Number(answer.headers.get('content-length') ?? 0);
  // The smaller limit wins: a PNG may have 64 MiB, but only 10 if the caller allows 10 MiB.
  const most = Math.min(mebibytes * MiB, mostBytes);
  if (size > most) throw new KitFileRefusal(`is over ${most / MiB} MiB`);
  return { ending, most, size };
}

export interface DownloadParts {
  source: KitMediaSource;
  accepts?: (type: string) => boolean;
  /** Answers how much room the disk with the folder has. */
  freeBytes?: (folder: string) => Promise<number>;
}

const roomIn = async (folder: string) => {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
};

/** Brings a kit's file into `folder`, whole or not at all. Answers its path: the name with the ending of what it is. */
export async function downloadKitFile(
  { accepts = () => true, freeBytes = roomIn, source }: DownloadParts,
  reference: string,
  folder: string,
  name: string,
  mostBytes = Infinity,
): Promise<string> {
  const stop = new AbortController();
  // Limits silence, not the whole download: each piece starts the 30 seconds anew, so a large file
  // may take far longer.
  const stall = setTimeout(() => stop.abort(new DOMException('The file stopped coming.', 'TimeoutError')), stallMs);
  let answer: Response | null = null;
  try {
    answer = await source(reference, stop.signal);
    if (!answer) throw new KitFileRefusal('has no file on Snipfold');
    const { ending, most, size } = checkAnswer(answer, accepts, mostBytes);
    await mkdir(folder, { recursive: true });
    // An announced 30 MiB needs 230 MiB free. With no announced size, only the margin is asked
    // for.
    if ((await freeBytes(folder)) < size + marginBytes) throw new Error('The disk is full.');
    const file = join(folder, `${name}.${ending}`);
    await replaceWhole(file, async (temporary) => {
      let bytes = 0;
      const pieces = async function* (body: Response) {
        for await (const piece of bodyOf(body, Number.MAX_SAFE_INTEGER, stop.signal)) {
          stall.refresh();
          // Counted before the piece is passed on, so the bytes that cross the limit are never
          // written.
          if ((bytes += piece.length) > most) throw new KitFileRefusal(`is over ${most / MiB} MiB`);
          yield piece;
        }
      };
      // The `wx` flag makes the write fail if the temporary file already exists, rather than write
      // over it.
      await pipeline(pieces(answer!), createWriteStream(temporary, { flags: 'wx' }));
      // Thrown inside the callback, so `replaceWhole` sees a failure and not a finished, empty
      // file.
      if (bytes === 0) throw new KitFileRefusal('came back empty');
    });
    // The body has been read to its end, so the `finally` has nothing left to cancel.
    answer = null;
    return file;
  } finally {
    clearTimeout(stall);
    // Reached with an answer only after a failure, such as a refused type. Cancelling lets go of
    // the unread body, and an error in doing so must not hide the first one.
    await answer?.body?.cancel().catch(() => undefined); // nobody reads on
  }
}
