export interface SlotOptions {
  /** Ends the wait for a slot, not the work. */
  signal?: AbortSignal;
  /** Asked whenever a slot comes free: who is urgent by then passes the others. */
  isUrgent?: () => boolean;
}

/** At most `count` works at a time; the others wait in their order. */
export function createSlots(count: number) {
  let free = count;
  const waiting = new Set<SlotOptions & { start: () => void }>();

  const turn = (options: SlotOptions) =>
    new Promise<void>((settle, fail) => {
      const leave = () => {
        waiting.delete(mine);
        fail(options.signal!.reason as Error);
      };
      const start = () => {
        options.signal?.removeEventListener('abort', leave);
        waiting.delete(mine);
        settle();
      };
      const mine = { ...options, start };
      options.signal?.addEventListener('abort', leave, { once: true });
      waiting.add(mine);
    });

  return async function inSlot<Result>(work: () => Promise<Result>, options: SlotOptions = {}): Promise<Result> {
    options.signal?.throwIfAborted();
    if (free > 0) free--;
    else await turn(options);
    try {
      return await work();
    } finally {
      const [oldest] = waiting;
      let next = oldest;
      for (const one of waiting) {
        if (!one.isUrgent?.()) continue;
        next = one;
        break;
      }
      if (next) next.start();
      else free++;
    }
  };
}
