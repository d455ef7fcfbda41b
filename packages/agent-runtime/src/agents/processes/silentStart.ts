const tickMs = 30_000;

/**
 * Aborts when an agent has said nothing for the given time since it was asked. Counted in ticks, so that the time that
 * the computer sleeps is none.
 */
export function watchSilentStart(limitMs: number): { signal: AbortSignal; heard: () => void } {
  const silent = new AbortController();
  let ticks = 0;
  const timer = setInterval(() => {
    ticks += 1;
    if (ticks * tickMs < limitMs) return;
    clearInterval(timer);
    silent.abort();
  }, tickMs).unref();
  return { signal: silent.signal, heard: () => clearInterval(timer) };
}
