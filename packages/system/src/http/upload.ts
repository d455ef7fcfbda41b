import { request } from 'undici';

import { dispatcher } from './dispatcher.ts';

const sliceBytes = 256 * 1024;
const stallMs = 60_000;

export interface UploadOptions {
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** How much the connection has taken. */
  onProgress?: (bytes: number) => void;
}

/** Puts bytes at an address, slice by slice. Only a standstill ends it, not its length. Answers the status. */
export async function upload(
  address: string | URL,
  bytes: Uint8Array,
  { headers = {}, signal, onProgress }: UploadOptions = {},
): Promise<number> {
  const stalled = new AbortController();
  const clock = setTimeout(() => stalled.abort(new Error('upload stalled')), stallMs);
  const slices = function* () {
    for (let from = 0; from < bytes.length; from += sliceBytes) {
      const slice = bytes.subarray(from, from + sliceBytes);
      clock.refresh();
      onProgress?.(from + slice.length);
      yield slice;
    }
  };
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-length');
  try {
    const { statusCode, body } = await request(address, {
      method: 'PUT',
      headers: { ...Object.fromEntries(others), 'content-length': String(bytes.length) },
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
