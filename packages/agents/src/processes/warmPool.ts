/** Keeps a few things ready that take long to make. Nothing is made before the first `fill`, or once `isOpen` says no. */
export function createWarmPool<Item>(size: number, build: () => Promise<Item>, isOpen: () => boolean) {
  const items: Item[] = [];
  let wanted = false;
  let filling: Promise<void> | undefined;

  async function work() {
    while (items.length < size && isOpen()) items.push(await build());
  }

  function fill(): Promise<void> {
    wanted = true;
    filling ??= work()
      .catch((failure: Error) => console.warn(`[warm] could not build one ahead: ${failure.message}`))
      .finally(() => (filling = undefined));
    return filling;
  }

  return {
    fill,
    take(): Item | undefined {
      const item = items.shift();
      if (wanted) void fill();
      return item;
    },
    drain: (): Item[] => items.splice(0),
  };
}
