/** Pixels; a strip is never taller on the screen. */
export const FRAME = { width: 128, height: 72 };
const MOST_KEPT = 1_500;

/** Frames of clips by a name that outlives the address they came from. */
const kept = new Map<string, ImageBitmap>();

export const knownFrame = (name: string): ImageBitmap | undefined => kept.get(name);

export function keepFrame(name: string, frame: ImageBitmap): void {
  kept.delete(name);
  kept.set(name, frame);
  for (const oldest of kept.keys()) {
    if (kept.size <= MOST_KEPT) break;
    kept.delete(oldest);
  }
}

/** One reader for all strips of a kind: a dozen of them would take the film's own time. */
export function createFrameQueue() {
  let last: Promise<void> = Promise.resolve();
  return (work: () => Promise<void>): Promise<void> => (last = last.then(work, work));
}
