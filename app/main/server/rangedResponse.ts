/** First and last byte, both included. */
export interface ByteSpan {
  first: number;
  last: number;
}

/**
 * `undefined`: the whole file is wanted. `'none'`: no byte of the file lies in the range. Several ranges at once count
 * as none asked, which a client must accept.
 */
function readRange(header: string | null | undefined, size: number): ByteSpan | 'none' | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (from === undefined || to === undefined || (from === '' && to === '')) return undefined;
  const span =
    from === ''
      ? { first: Math.max(0, size - Number(to)), last: size - 1 }
      : { first: Number(from), last: to === '' ? size - 1 : Math.min(Number(to), size - 1) };
  return span.first > span.last || span.first >= size ? 'none' : span;
}

export function rangedResponse(
  range: string | null | undefined,
  size: number,
  headers: Record<string, string>,
  body: (span?: ByteSpan) => ReadableStream<Uint8Array> | Uint8Array<ArrayBuffer> | null,
): Response {
  const span = readRange(range, size);
  if (span === 'none') return new Response(null, { status: 416, headers: { 'content-range': `bytes */${size}` } });
  const shared = { ...headers, 'accept-ranges': 'bytes' };
  if (!span) return new Response(body(), { headers: { ...shared, 'content-length': String(size) } });
  return new Response(body(span), {
    status: 206,
    headers: {
      ...shared,
      'content-range': `bytes ${span.first}-${span.last}/${size}`,
      'content-length': String(span.last - span.first + 1),
    },
  });
}
