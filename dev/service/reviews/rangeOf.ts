/*
 * Answers with the whole file, or with the one part that the Range header asks for.
 */
import type { Context } from 'hono';

/** A film is sought through by asking for parts of it. */
export function rangeOf(bytes: Buffer, type: string, context: Context): Response {
  const headers = { 'accept-ranges': 'bytes', 'cache-control': 'private, max-age=3600', 'content-type': type };
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(context.req.header('range') ?? '') ?? [];
  if (from === undefined) return context.body(new Uint8Array(bytes), 200, headers);
  const start = Number(from);
  // The end is inclusive: of 1000 bytes, "bytes=900-" gives 900 to 999 and "bytes=0-4999" stops at
  // 999. A start of 1000 gets 416.
  const end = Math.min(to ? Number(to) : Infinity, bytes.length - 1);
  if (start > end) return context.body(null, 416, { 'content-range': `bytes */${bytes.length}` });
  return context.body(new Uint8Array(bytes.subarray(start, end + 1)), 206, {
    ...headers,
    'content-range': `bytes ${start}-${end}/${bytes.length}`,
  });
}
