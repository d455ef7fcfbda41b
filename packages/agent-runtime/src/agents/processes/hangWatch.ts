/** What an agent may be quiet for: the person's answer, or a call that it has begun. */
export type Busy = 'asking' | 'calling' | undefined;

const minute = 60_000;
const tickMs = minute / 2;
const quietLimits = { start: 3 * minute, work: 10 * minute, call: 30 * minute };

interface HangParts {
  busy: () => Busy;
  /** It says a first word at once, so that a longer silence means that it did not start. */
  speaksAtOnce: boolean;
}

/**
 * Aborts when an agent gives no sign of life any more; the reason tells whether it ever did. Counted in ticks, so that
 * the time that the computer sleeps is none.
 */
export function watchForHang({ busy, speaksAtOnce }: HangParts) {
  const hung = new AbortController();
  let begun = !speaksAtOnce;
  let quietMs = 0;
  const timer = setInterval(() => {
    const what = busy();
    quietMs = what === 'asking' ? 0 : quietMs + tickMs;
    if (quietMs < quietLimits[begun ? (what === 'calling' ? 'call' : 'work') : 'start']) return;
    clearInterval(timer);
    hung.abort(begun ? 'hung' : 'silent');
  }, tickMs).unref();
  return {
    signal: hung.signal,
    heard() {
      begun = true;
      quietMs = 0;
    },
    stop: () => clearInterval(timer),
  };
}
