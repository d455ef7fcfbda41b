/**
 * Keeps a set of every canvas that draws through an accelerated context: what reads canvases has to treat those apart.
 * Self-contained: its text is put into pages as it stands.
 */
export function acceleratedCanvasTrackerSource(): void {
  interface Tracked {
    __vnaAcceleratedCanvases?: unknown;
  }
  const page = window as Window & Tracked;
  // A second run in the same page keeps the set, and with it the canvases already recorded.
  if (!(page.__vnaAcceleratedCanvases instanceof WeakSet)) {
    Object.defineProperty(page, '__vnaAcceleratedCanvases', { value: new WeakSet<object>() });
  }
  const record = (canvas: HTMLCanvasElement) => {
    // A document without a window has no set of its own, so its canvases go into this page's.
    const own = (canvas.ownerDocument.defaultView as (Window & Tracked) | null)?.__vnaAcceleratedCanvases;
    ((own instanceof WeakSet ? own : page.__vnaAcceleratedCanvases) as WeakSet<object>).add(canvas);
  };
  const accelerated = ['webgl', 'webgl2', 'experimental-webgl', 'webgpu'];
  const wrap = (
    name: 'getContext' | 'transferControlToOffscreen',
    counts: (kind: unknown, made: unknown) => boolean,
  ) => {
    type Method = ((this: HTMLCanvasElement, ...args: unknown[]) => unknown) & { __vnaAccelTracked?: boolean };
    const original = HTMLCanvasElement.prototype[name] as unknown as Method | undefined;
    // The mark keeps a second run from wrapping the wrapper. A browser without the method is left
    // without it.
    if (!original || original.__vnaAccelTracked) return;
    const wrapped: Method = function (...args) {
      const made = original.apply(this, args);
      if (counts(args[0], made)) record(this);
      return made;
    };
    wrapped.__vnaAccelTracked = true;
    Object.defineProperty(HTMLCanvasElement.prototype, name, { value: wrapped, writable: true, configurable: true });
  };
  // A refused context is null and leaves the canvas unrecorded, as does `2d`.
  wrap('getContext', (kind, made) => Boolean(made) && accelerated.includes(String(kind)));
  // Counted whatever comes of it: the context is then asked of the offscreen canvas, whose
  // `getContext` is not wrapped here.
  wrap('transferControlToOffscreen', () => true);
}
