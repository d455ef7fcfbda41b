/** Those who want to hear of one kind of event. */
export function createListeners<Told extends unknown[] = []>() {
  const all = new Set<(...told: Told) => void>();
  return {
    /** Returns its stop. */
    add(listener: (...told: Told) => void): () => void {
      all.add(listener);
      return () => all.delete(listener);
    },
    tell(...told: Told) {
      for (const listener of all) listener(...told);
    },
  };
}
