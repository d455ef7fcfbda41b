import type { OpenVideo } from './openVideo.ts';

const MOST_OPEN = 6;
/** Milliseconds that a file stays open without a reader, and that one rests which could not be opened. */
const IDLE_MS = 10_000;
const COOL_DOWN_MS = 5_000;

interface Entry {
  opened: Promise<OpenVideo>;
  /** The end of its line of readers. */
  tail: Promise<unknown>;
  users: number;
  idle?: ReturnType<typeof setTimeout>;
}

/** The container reader is large, and most films never need it. */
const openWhenNeeded = async (address: string) => (await import('./openVideo.ts')).openVideo(address);

/** Keeps video files open between reads. Reads of one file wait for each other, those of different files do not. */
export function createVideoPool(open = openWhenNeeded) {
  const entries = new Map<string, Entry>();
  const coolsUntil = new Map<string, number>();

  function close(address: string) {
    const entry = entries.get(address);
    entries.delete(address);
    clearTimeout(entry?.idle);
    entry?.opened.then(
      (video) => video.close(),
      () => {},
    ); // its reader has heard why it did not open
  }

  function enter(address: string): Entry {
    if (performance.now() < (coolsUntil.get(address) ?? 0)) throw new Error('Preview decoder cooling down');
    const known = entries.get(address);
    if (known) return known;
    const unused = [...entries].find(([, { users }]) => users === 0);
    if (unused && entries.size >= MOST_OPEN) close(unused[0]);
    const entry = { opened: open(address), tail: Promise.resolve(), users: 0 };
    entries.set(address, entry);
    entry.opened.catch(() => {
      coolsUntil.set(address, performance.now() + COOL_DOWN_MS);
      if (entries.get(address) === entry) close(address);
    });
    return entry;
  }

  return {
    async use<Result>(address: string, read: (video: OpenVideo) => Promise<Result>): Promise<Result> {
      const entry = enter(address);
      clearTimeout(entry.idle);
      entry.users += 1;
      const own = entry.tail.then(() => entry.opened).then(read);
      entry.tail = own.catch(() => {}); // a failed read does not break the line
      try {
        return await own;
      } finally {
        entry.users -= 1;
        if (entry.users === 0 && entries.get(address) === entry) entry.idle = setTimeout(close, IDLE_MS, address);
      }
    },
    closeAll() {
      for (const address of entries.keys()) close(address);
    },
  };
}
