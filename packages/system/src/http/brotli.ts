import { createBrotliDecompress } from 'node:zlib';

import type { Dispatcher } from 'undici';

/** Before 1.0.8 the decoder could be made to write outside its memory. */
export const brotliTrusted = (process.versions.brotli ?? '0').localeCompare('1.0.8', 'en', { numeric: true }) >= 0;

/** The start of what is packed, however much more there would be. */
export async function decodeBrotliPrefix(bytes: Uint8Array, limit: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of limit > 0 ? createBrotliDecompress().end(bytes) : []) {
    chunks.push(chunk as Buffer);
    if ((size += (chunk as Buffer).length) >= limit) break;
  }
  return Buffer.concat(chunks).subarray(0, limit);
}

const codingsOf = (value: unknown) =>
  String(value ?? '')
    .split(',')
    .map((coding) => coding.trim())
    .filter(Boolean);
const isBrotli = (coding: string) => /^br\s*(;|$)/i.test(coding);

/** Requests neither offer Brotli nor take it from a server that sends it anyway. */
export const refuseBrotli: Dispatcher.DispatcherComposeInterceptor = (dispatch) => (options, handler) =>
  dispatch(
    { ...options, headers: withoutBrotli(options.headers) },
    {
      onRequestStart: (...told) => handler.onRequestStart?.(...told),
      onRequestUpgrade: (...told) => handler.onRequestUpgrade?.(...told),
      onResponseStart(controller, status, headers, words) {
        if (!codingsOf(headers['content-encoding']).some(isBrotli)) {
          return handler.onResponseStart?.(controller, status, headers, words);
        }
        controller.abort(new Error(`${new URL(options.origin!).host} sent Brotli, which this app refuses for now`));
      },
      onResponseData: (...told) => handler.onResponseData?.(...told),
      onResponseEnd: (...told) => handler.onResponseEnd?.(...told),
      onResponseError: (...told) => handler.onResponseError?.(...told),
    },
  );

/** Headers come as a record, or as names and values in turn. */
function withoutBrotli(headers: Dispatcher.DispatchOptions['headers']): string[] {
  const flat = (Array.isArray(headers) ? headers.flat() : Object.entries(headers ?? {}).flat()).map(String);
  return flat.map((value, at) => {
    if (at % 2 === 0 || flat[at - 1]!.toLowerCase() !== 'accept-encoding') return value;
    const others = codingsOf(value).filter((coding) => !isBrotli(coding));
    return others.join(', ') || 'identity';
  });
}
