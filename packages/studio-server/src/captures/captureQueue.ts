export interface CapturePlace {
  leave: () => void;
  /** Nobody needs it just now: `give` is called once somebody waits. Answers how to take that back. */
  spare: (give: () => void) => () => void;
}

interface Waiting {
  first: boolean;
  owner: string | undefined;
  drop: (why: Error) => void;
  start: (place: CapturePlace) => void;
}

/** Bounds how many hidden pages draw at once. Who is `first` passes the others that wait. */
export function createCaptureQueue(places: number) {
  let free = places;
  const waiting: Waiting[] = [];
  const spares = new Set<() => void>();

  function next() {
    const one = free > 0 && (waiting.find(({ first }) => first) ?? waiting[0]);
    if (!one) return;
    waiting.splice(waiting.indexOf(one), 1);
    free--;
    one.start(createPlace());
    next();
  }

  function createPlace(): CapturePlace {
    let held = true;
    return {
      leave() {
        if (!held) return;
        held = false;
        free++;
        next();
      },
      spare(give) {
        const once = () => {
          if (spares.delete(once)) give();
        };
        spares.add(once);
        if (waiting.length) once();
        return () => void spares.delete(once);
      },
    };
  }

  return {
    /** Who waits for a project that is about to move never gets a page. */
    dropWaiting(owner: string): void {
      for (const one of waiting.filter((other) => other.owner === owner))
        one.drop(new Error('The capture was dropped.'));
    },

    enter({
      signal,
      first = false,
      owner,
    }: { signal?: AbortSignal; first?: boolean; owner?: string } = {}): Promise<CapturePlace> {
      return new Promise((start, fail) => {
        signal?.throwIfAborted();
        const leave = () => mine.drop(signal!.reason as Error);
        const mine: Waiting = {
          first,
          owner,
          drop(why) {
            signal?.removeEventListener('abort', leave);
            waiting.splice(waiting.indexOf(mine), 1);
            fail(why);
          },
          start(place) {
            signal?.removeEventListener('abort', leave);
            start(place);
          },
        };
        signal?.addEventListener('abort', leave, { once: true });
        waiting.push(mine);
        next();
        if (waiting.length) for (const give of [...spares]) give();
      });
    },
  };
}

export type CaptureQueue = ReturnType<typeof createCaptureQueue>;
