/**
 * One run for all who want the same at the same time. It goes on as long as somebody waits, and is stopped when the last
 * one has left.
 */
export function createSharedWork<Result>() {
  const running = new Map<string, { result: Promise<Result>; stop: AbortController; waiting: number }>();

  return {
    has: (key: string) => running.has(key),
    size: () => running.size,

    async join(key: string, signal: AbortSignal, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
      signal.throwIfAborted();
      let entry = running.get(key);
      if (!entry) {
        const stop = new AbortController();
        const result = work(stop.signal).finally(() => {
          if (running.get(key)?.stop === stop) running.delete(key);
        });
        result.catch(() => undefined); // everybody may have left
        running.set(key, (entry = { result, stop, waiting: 0 }));
      }
      const shared = entry;
      shared.waiting++;
      const { promise: left, reject } = withReject();
      const leave = () => reject(signal.reason as Error);
      signal.addEventListener('abort', leave, { once: true });
      try {
        return await Promise.race([shared.result, left]);
      } finally {
        signal.removeEventListener('abort', leave);
        if (--shared.waiting === 0 && signal.aborted) {
          shared.stop.abort(signal.reason);
          if (running.get(key) === shared) running.delete(key);
        }
      }
    },
  };
}

function withReject() {
  let reject!: (reason: Error) => void;
  const promise = new Promise<never>((_, fail) => (reject = fail));
  promise.catch(() => undefined);
  return { promise, reject };
}
