import type { MiddlewareHandler } from 'hono';

const tooLarge = () => Response.json({ error: 'payload too large' }, { status: 413 });

/** A body that does not tell its length is counted while it is read. */
export function limitBody(mostBytes: number): MiddlewareHandler {
  return async ({ req }, next) => {
    const { body, headers, method, signal, url } = req.raw;
    if (!body) return next();
    if (headers.has('content-length') && !headers.has('transfer-encoding'))
      return Number(headers.get('content-length')) > mostBytes ? tooLarge() : next();
    const chunks: Uint8Array[] = [];
    let size = 0;
    for await (const chunk of body) {
      size += chunk.length;
      if (size > mostBytes) return tooLarge();
      chunks.push(chunk);
    }
    // Made from its parts: over the wire a request is no `Request` of this program's, and cannot be copied as one.
    req.raw = new Request(url, { method, headers, signal, ...(size > 0 && { body: Buffer.concat(chunks) }) });
    return next();
  };
}
