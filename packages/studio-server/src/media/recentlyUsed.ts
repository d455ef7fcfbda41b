interface Bounds<Value> {
  count?: number;
  /** How large all values may be together, as `bytesOf` counts them. */
  bytes?: number;
  bytesOf?: (value: Value) => number;
}

/** A memory within bounds: what was not asked for the longest goes first. */
export function createRecentlyUsed<Value>({ count = Infinity, bytes = Infinity, bytesOf = () => 0 }: Bounds<Value>) {
  const values = new Map<string, Value>();
  let heldBytes = 0;

  function forget(key: string): void {
    if (values.has(key)) heldBytes -= bytesOf(values.get(key)!);
    values.delete(key);
  }

  function keep<Kept extends Value>(key: string, value: Kept): Kept {
    forget(key);
    values.set(key, value);
    heldBytes += bytesOf(value);
    for (const oldest of values.keys()) {
      if (values.size <= count && heldBytes <= bytes) break;
      forget(oldest);
    }
    return value;
  }

  return {
    keep,
    forget,
    get: (key: string): Value | undefined => (values.has(key) ? keep(key, values.get(key)!) : undefined),
    clear(): void {
      values.clear();
      heldBytes = 0;
    },
  };
}
