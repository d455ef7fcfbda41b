/** Works through a list, so many at a time. The first failure ends the others, and is the only one that is told. */
export async function eachAtOnce<Item>(
  items: readonly Item[],
  most: number,
  signal: AbortSignal,
  work: (item: Item, signal: AbortSignal) => Promise<void>,
): Promise<void> {
  const left = items.values();
  const failed = new AbortController();
  const ending = AbortSignal.any([signal, failed.signal]);
  const lane = async () => {
    for (const item of left) {
      ending.throwIfAborted();
      await work(item, ending);
    }
  };
  const lanes = Array.from({ length: Math.min(most, items.length) }, () =>
    lane().catch((failure: unknown) => {
      failed.abort(failure);
      throw failure;
    }),
  );
  const first = Promise.all(lanes);
  await first.catch(() => undefined);
  await Promise.allSettled(lanes);
  signal.throwIfAborted();
  await first;
}
