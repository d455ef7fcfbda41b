/**
 * A new install ends the one before, and starts once that has ended, however it ended: what was downloaded is still
 * there, and the new one goes on with it. One that was ended before its turn never starts.
 */
export function oneInstallAtATime<Order>(run: (order: Order, signal: AbortSignal) => Promise<void>) {
  let last: { stop: AbortController; ended: Promise<void> } | undefined;

  return {
    start(order: Order): Promise<void> {
      const before = last;
      before?.stop.abort(new Error('Another install has taken its place.'));
      const stop = new AbortController();
      const ended = (async () => {
        await before?.ended.catch(() => undefined);
        stop.signal.throwIfAborted();
        await run(order, stop.signal);
      })();
      const mine = { stop, ended };
      last = mine;
      const forget = () => {
        if (last === mine) last = undefined;
      };
      ended.then(forget, forget);
      return ended;
    },
    /** Settles when the install in progress has ended, however that went. */
    ended: async (): Promise<void> => last?.ended.catch(() => undefined),
    /** Ends the install in progress, unless it already swaps. */
    async cancel(why: string): Promise<void> {
      last?.stop.abort(new Error(why));
      await last?.ended.catch(() => undefined);
    },
  };
}
