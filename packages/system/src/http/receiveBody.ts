/*
 * Collects a request's body in memory and races each read against a time limit and the sender's
 * abort. Too large, too late and unreadable come back as a status, not as an exception. However
 * the reading ends, timer and listener are dropped and the stream is cancelled.
 */
import { setTimeout } from 'node:timers/promises';

type Received = { bytes: Buffer } | { status: 400 | 408 | 413; error: string };

const longestMs = 30_000;
const tooLarge: Received = { status: 413, error: 'request_too_large' };

/** Reads the body of a request to the app: no more than it may, however much the sender claims or sends. */
export async function receiveBody(request: Request, mostBytes: number): Promise<Received> {
  // A claimed length only refuses early; the count below decides.
  if (Number(request.headers.get('content-length') ?? 0) > mostBytes) {
    await request.body?.cancel().catch(() => undefined);
    return tooLarge;
  }
  if (!request.body) return { bytes: Buffer.alloc(0) };
  const reader = request.body.getReader();
  const over = new AbortController();
  const stopped = Promise.race([
    setTimeout(longestMs, 'stopped' as const, { signal: over.signal, ref: false }),
    new Promise<'stopped'>((settle) => {
      // A signal that is already aborted fires no event.
      if (request.signal.aborted) settle('stopped');
      request.signal.addEventListener('abort', () => settle('stopped'), { signal: over.signal });
    }),
  ]);
  // `over.abort()` makes a timer that is still running reject; that late rejection is swallowed
  // here.
  stopped.catch(() => undefined);
  const chunks: Uint8Array[] = [];
  let bytes = 0;
  try {
    for (;;) {
      const read = await Promise.race([stopped, reader.read()]);
      if (read === 'stopped') return { status: 408, error: 'request_aborted' };
      if (read.done) return { bytes: Buffer.concat(chunks) };
      bytes += read.value.byteLength;
      if (bytes > mostBytes) return tooLarge;
      chunks.push(read.value);
    }
  } catch {
    return { status: 400, error: 'unreadable_request' };
  } finally {
    over.abort();
    await reader.cancel().catch(() => undefined);
  }
}
