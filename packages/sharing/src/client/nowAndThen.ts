const tellMs = 250;

/** The connection takes many slices a second. Pages hear of a few, and of the last. */
export function nowAndThen(total: number, tell: (sent: number) => void): (sent: number) => void {
  let toldAt = -Infinity;
  return (sent) => {
    const now = performance.now();
    if (sent < total && now - toldAt < tellMs) return;
    toldAt = now;
    tell(sent);
  };
}
