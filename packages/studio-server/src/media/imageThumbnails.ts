/*
 * Turns JPEG bytes into small upright JPEGs and keeps them in memory by key. A request is answered
 * from memory first, then joins work under way for the same key, and otherwise queues unless too
 * many wait.
 */
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { createRecentlyUsed } from './recentlyUsed.ts';
import { createSharedWork } from './sharedWork.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';

export const largestPicture = 100 * 1024 * 1024;
const box = { width: 240, height: 135 };
const keptBytes = 16 * 1024 * 1024;
const keptCount = 128;
const atOnce = 2;
const mostWaiting = 32;

/** Small JPEGs of photographs. They stay in memory, so that the shelf paints again without any disk work. */
export function createImageThumbnails() {
  const made = createRecentlyUsed<Buffer>({ count: keptCount, bytes: keptBytes, bytesOf: ({ length }) => length });
  const work = createSharedWork<Buffer>();
  const inQueue = createSlots(atOnce);

  async function make(read: () => Promise<Buffer>, signal: AbortSignal): Promise<Buffer> {
    signal.throwIfAborted();
    const bytes = await read();
    signal.throwIfAborted();
    const picture = await openPicture(bytes, { limitInputPixels: 40_000_000 });
    // Both the first two bytes and the decoder must say JPEG; anything else throws, so nothing is
    // kept for that key.
    if (bytes[0] !== 0xff || bytes[1] !== 0xd8 || (await picture.metadata()).format !== 'jpeg')
      throw new Error('Unsupported image');
    // Turned upright by its orientation tag, then fitted: 4000x3000 becomes 180x135, while a
    // picture smaller than the box keeps its size.
    return picture
      .rotate()
      .resize({ ...box, fit: 'inside', withoutEnlargement: true })
      .jpeg({ quality: 80 })
      .toBuffer();
  }

  return {
    /** Nothing when too many others wait. */
    async get(key: string, read: () => Promise<Buffer>, signal: AbortSignal): Promise<Buffer | undefined> {
      const known = made.get(key);
      if (known) return known;
      // A key already in work is let in even at the limit, because joining it adds no work.
      if (!work.has(key) && work.size() >= mostWaiting) return undefined;
      return made.keep(key, await work.join(key, signal, (stop) => inQueue(() => make(read, stop))));
    },
  };
}
