import type { PersistError, SessionCore } from './sessionEvents.ts';

export interface PersistAdapter {
  /** `expected` is what was last read or written: a file that holds something else is somebody else's work. */
  write: (path: string, html: string, expected: string) => Promise<void>;
  flush: () => Promise<void>;
  on?: (name: 'persist:error', handler: (event: PersistError) => void) => () => void;
}

interface PersistOptions {
  path?: string | undefined;
  onError: (event: PersistError) => void;
}

/** Saves a session after its changes: once for all of one turn, one write after another. Await `flush` before `dispose`. */
export function createPersistQueue(
  session: Pick<SessionCore, 'on' | 'serialize'>,
  adapter: PersistAdapter,
  { path = 'composition.html', onError }: PersistOptions,
) {
  let saved = session.serialize();
  let last: Promise<void> = Promise.resolve();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let disposed = false;

  function enqueue(work: () => Promise<void>) {
    last = last
      .then(() => (disposed ? undefined : work()))
      .catch((cause: unknown) =>
        onError({ error: { message: cause instanceof Error ? cause.message : String(cause), cause } }),
      );
  }

  function write() {
    clearTimeout(timer);
    timer = undefined;
    const html = session.serialize();
    enqueue(async () => {
      if (html !== saved) await adapter.write(path, html, saved);
      saved = html;
    });
  }

  const stop = session.on('change', () => {
    clearTimeout(timer);
    timer = setTimeout(write);
  });

  return {
    flush(): Promise<void> {
      if (timer !== undefined) write();
      enqueue(adapter.flush);
      return last;
    },
    dispose() {
      disposed = true;
      clearTimeout(timer);
      stop();
    },
  };
}
