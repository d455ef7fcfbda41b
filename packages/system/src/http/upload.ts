import { createReadStream } from 'node:fs';
import { Readable } from 'node:stream';

const sliceBytes = 256 * 1024;
const stallMs = 60_000;

export interface UploadOptions {
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** How much the connection has taken. */
  onProgress?: (bytes: number) => void;
}

/** So many bytes from the beginning of a file, which are never in memory at once. */
export interface FileToSend {
  file: string;
  size: number;
}

/** Puts bytes at an address, slice by slice. Only a standstill ends it, not its length. Answers the status. */
export async function upload(
  address: string | URL,
  content: Uint8Array | FileToSend,
  { headers = {}, signal, onProgress }: UploadOptions = {},
): Promise<number> {
  // As in `request`: many starts send nothing.
  const [{ request }, { dispatcher }] = await Promise.all([import('undici'), import('./dispatcher.ts')]);
  const stalled = new AbortController();
  const clock = setTimeout(() => stalled.abort(new Error('upload stalled')), stallMs);
  const size = content instanceof Uint8Array ? content.length : content.size;
  const slices = async function* () {
    let taken = 0;
    for await (const slice of content instanceof Uint8Array ? slicesOf(content) : readSlices(content)) {
      clock.refresh();
      onProgress?.((taken += slice.length));
      yield slice;
    }
  };
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-length');
  try {
    const { statusCode, body } = await request(address, {
      method: 'PUT',
      headers: { ...Object.fromEntries(others), 'content-length': String(size) },
      body: slices() as unknown as Uint8Array, // its types know no iterable, its code does
      signal: signal ? AbortSignal.any([signal, stalled.signal]) : stalled.signal,
      // A connection of its own, and never a second time unasked.
      reset: true,
      idempotent: false,
      headersTimeout: 0,
      bodyTimeout: 0,
      dispatcher,
    });
    await body.dump();
    return statusCode;
  } finally {
    clearTimeout(clock);
  }
}

function* slicesOf(bytes: Uint8Array): Generator<Uint8Array> {
  for (let from = 0; from < bytes.length; from += sliceBytes) yield bytes.subarray(from, from + sliceBytes);
}

const readSlices = ({ file, size }: FileToSend): AsyncIterable<Uint8Array> =>
  size === 0 ? Readable.from([]) : createReadStream(file, { highWaterMark: sliceBytes, end: size - 1 });
