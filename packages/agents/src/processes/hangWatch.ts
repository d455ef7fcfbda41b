/** What an agent may be quiet for: the person's answer or the app's work for it, or a call that it has begun. */
export type Busy = 'waiting' | 'calling' | undefined;

const minute = 60_000;
const tickMs = minute / 2;
const quietLimits = { start: 3 * minute, work: 10 * minute, call: 30 * minute };

interface HangParts {
  busy: () => Busy;
  /** It says a first word at once, so that a longer silence means that it did not start. */
  speaksAtOnce: boolean;
  /** Called once: it never gave a sign of life, or gives none any more. */
  onHang: (how: 'silent' | 'hung') => void;
  onSlept?: (ms: number) => void;
}

/** Counted in ticks, so that the time that the computer sleeps is none. */
export function watchForHang({ busy, onHang, onSlept, speaksAtOnce }: HangParts) {
  let begun = !speaksAtOnce;
  let quietMs = 0;
  let tickedAt = Date.now();
  const timer = setInterval(() => {
    const lateMs = Date.now() - tickedAt - tickMs;
    tickedAt = Date.now();
    if (lateMs > tickMs) onSlept?.(lateMs);
    const what = busy();
    quietMs = what === 'waiting' ? 0 : quietMs + tickMs;
    if (quietMs < quietLimits[begun ? (what === 'calling' ? 'call' : 'work') : 'start']) return;
    clearInterval(timer);
    onHang(begun ? 'hung' : 'silent');
  }, tickMs).unref();
  return {
    heard() {
      begun = true;
      quietMs = 0;
    },
    stop: () => clearInterval(timer),
  };
}
