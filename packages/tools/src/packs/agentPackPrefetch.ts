export interface PrefetchParts<Pack> {
  ensure: (signal?: AbortSignal) => Promise<Pack>;
  /** Whether this person is offered the agent at all. */
  wanted: () => boolean | Promise<boolean>;
  warn: (words: string, failure: unknown) => void;
}

/** Fetches the hosted agent's pack before its first run asks for it, once the app has nothing more urgent to do. */
export function agentPackPrefetch<Pack>({ ensure, wanted, warn }: PrefetchParts<Pack>) {
  let mayStart = false;
  let fetching: Promise<void> | undefined;

  function prefetch(): void {
    if (!mayStart) return;
    fetching ??= Promise.resolve()
      .then(async () => {
        if (await wanted()) await ensure();
      })
      .catch((failure: unknown) => warn("[runtimes] the Vantora agent's pack did not download ahead:", failure))
      .finally(() => (fetching = undefined));
  }

  return {
    prefetch,
    async startAfter(quiet: Promise<unknown>): Promise<void> {
      await Promise.allSettled([quiet]);
      mayStart = true;
      prefetch();
    },
    async forRun(signal: AbortSignal): Promise<Pack> {
      signal.throwIfAborted();
      const stopped = new Promise((settle) => signal.addEventListener('abort', settle, { once: true }));
      await Promise.race([fetching, stopped]);
      signal.throwIfAborted();
      return ensure(signal);
    },
  };
}
