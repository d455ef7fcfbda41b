interface SharedRun<Result> {
  stop: AbortController;
  callers: number;
  result: Promise<Result>;
}

/** Who asks for the same thing while it is being made gets the same answer. It is stopped when the last one has left. */
export function createSharedRuns<Result>() {
  const runs = new Map<string, SharedRun<Result>>();

  function begin(key: string, work: (signal: AbortSignal) => Promise<Result>): SharedRun<Result> {
    const stop = new AbortController();
    const run = { stop, callers: 0, result: work(stop.signal) };
    const forget = () => runs.get(key) === run && runs.delete(key);
    run.result.then(forget, forget);
    stop.signal.addEventListener('abort', forget);
    runs.set(key, run);
    return run;
  }

  return async (key: string, signal: AbortSignal, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> => {
    signal.throwIfAborted();
    const run = runs.get(key) ?? begin(key, work);
    run.callers++;
    return new Promise((settle, fail) => {
      const leave = () => {
        if (--run.callers === 0) run.stop.abort(signal.reason);
        fail(signal.reason as Error);
      };
      signal.addEventListener('abort', leave, { once: true });
      void run.result.then(settle, fail).finally(() => signal.removeEventListener('abort', leave));
    });
  };
}
