/**
 * How the page fetches byte ranges of a media file: one switch ends them all, a stalled one fails, a failed one is
 * tried again.
 */

/** `probe` reads facts alone; `thumbnail` reads pictures that somebody waits for. */
export type ReadKind = 'probe' | 'thumbnail';

const STALL_MS = 8_000;
const MOST_RETRIES = 3;
const CACHE_BYTES = 16 * 2 ** 20;

class MediaReadError extends Error {
  override name = 'MediaReadError';
  retries = 0;
  /**
   * The status is null where a read stalled or the network failed; only a refused one carries a
   * number.
   */
  readonly read: { kind: ReadKind; start: number; status: number | null; reason: 'stalled' | 'refused' | 'network' };
  constructor(read: MediaReadError['read'], options?: ErrorOptions) {
    super(`Media read from byte ${read.start} failed: ${read.status ?? read.reason}`, options);
    this.read = read;
  }
}

export function mediaSourceOptions(kind: ReadKind) {
  // Never renewed: once aborted, it ends running reads, fails later ones and stops the retries.
  const cancel = new AbortController();
  /** Tries for each range of the file, by its first byte. */
  const retries = new Map<number | null, number>();
  let etag: string | undefined;

  async function fetchFn(address: RequestInfo | URL, init: RequestInit = {}): Promise<Response> {
    // 'bytes=100-' gives 100; without a range the read counts as starting at 0.
    const start = Number(/^bytes=(\d+)/.exec(new Headers(init.headers).get('range') ?? '')?.[1] ?? 0);
    const stall = new AbortController();
    const signal = AbortSignal.any([cancel.signal, stall.signal, ...(init.signal ? [init.signal] : [])]);
    // A range its caller gave up starts with a fresh count when it is asked for again.
    init.signal?.addEventListener('abort', () => retries.delete(start));

    async function guarded<Result>(read: Promise<Result>): Promise<Result> {
      const stalled = () => stall.abort(new DOMException(`No bytes for ${STALL_MS} ms`, 'TimeoutError'));
      // The limit holds for one wait, first for the head and then for each chunk, so a slow file
      // that keeps sending does not stall. A probe has no limit.
      const timer = kind === 'thumbnail' ? setTimeout(stalled, STALL_MS) : undefined;
      try {
        return await read;
      } catch (cause) {
        // A read that was called off keeps its own reason; only a stall or a network failure is
        // wrapped.
        if (signal.aborted && !stall.signal.aborted) throw cause;
        throw new MediaReadError(
          { kind, start, status: null, reason: signal.aborted ? 'stalled' : 'network' },
          { cause },
        );
      } finally {
        clearTimeout(timer);
      }
    }

    const answer = await guarded(fetch(address, { ...init, signal }));
    etag ??= answer.headers.get('etag') ?? undefined;
    if (!answer.ok) {
      void answer.body?.cancel();
      throw new MediaReadError({ kind, start, status: answer.status, reason: 'refused' });
    }
    const body = answer.body?.getReader();
    if (!body) return answer;
    // The body is passed on through a second stream so that each of its reads is guarded too. The
    // count is cleared only at the end, so a range that breaks off halfway keeps its tries.
    const chunks = new ReadableStream<Uint8Array>({
      async pull(stream) {
        const { done, value } = await guarded(body.read());
        if (!done) return stream.enqueue(value);
        retries.delete(start);
        stream.close();
      },
      cancel: (reason) => body.cancel(reason),
    });
    return new Response(chunks, answer);
  }

  return {
    fetchFn,
    /** Seconds until the next try; null: none. */
    getRetryDelay(_attempts: number, failure: unknown): number | null {
      const read = failure instanceof MediaReadError ? failure.read : undefined;
      const made = retries.get(read?.start ?? null) ?? 0;
      if (failure instanceof MediaReadError) failure.retries = made;
      // No status counts as 500, so stalls and network failures are tried again and a 404 is not.
      // With three tries made the answer is null.
      if (cancel.signal.aborted || (read?.status ?? 500) < 500 || made >= MOST_RETRIES) return null;
      retries.set(read?.start ?? null, made + 1);
      return 0.5 * (made + 1);
    },
    cancelReads: () => cancel.abort(new DOMException('Media reads cancelled', 'AbortError')),
    etagOf: () => etag,
    ...(kind !== 'probe' && { maxCacheSize: CACHE_BYTES }),
  };
}
