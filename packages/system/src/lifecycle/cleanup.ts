/** What an owner must undo, last begun first. A stop that throws does not hold up the others. */
export function createCleanup(report: (failure: unknown) => void) {
  const stops: (() => void)[] = [];
  let closed = false;
  const run = (stop: () => void) => {
    try {
      stop();
    } catch (failure) {
      report(failure);
    }
  };
  return {
    /** After `close`, the stop runs at once: nothing begun during an `await` is left over. */
    add(stop: () => void) {
      if (closed) run(stop);
      else stops.push(stop);
    },
    close() {
      closed = true;
      while (stops.length) run(stops.pop()!);
    },
  };
}
