import sharp from 'sharp';
import { createSharedWork } from './sharedWork.ts';
import { createSlots } from './slots.ts';

export const largestPicture = 100 * 1024 * 1024;
const box = { width: 240, height: 135 };
const keptBytes = 16 * 1024 * 1024;
const keptCount = 128;
const atOnce = 2;
const mostWaiting = 32;

/** Small JPEGs of photographs. They stay in memory, so that the shelf paints again without any disk work. */
export function createImageThumbnails() {
  const made = new Map<string, Buffer>();
  const work = createSharedWork<Buffer>();
  const inQueue = createSlots(atOnce);

  function keep(key: string, picture: Buffer) {
    made.delete(key);
    made.set(key, picture);
    let bytes = [...made.values()].reduce((sum, { length }) => sum + length, 0);
    for (const [oldest, { length }] of made) {
      if (bytes <= keptBytes && made.size <= keptCount) break;
      made.delete(oldest);
      bytes -= length;
    }
    return picture;
  }

  async function make(read: () => Promise<Buffer>, signal: AbortSignal): Promise<Buffer> {
    signal.throwIfAborted();
    const bytes = await read();
    signal.throwIfAborted();
    const picture = sharp(bytes, { limitInputPixels: 40_000_000 });
    if (bytes[0] !== 0xff || bytes[1] !== 0xd8 || (await picture.metadata()).format !== 'jpeg')
      throw new Error('Unsupported image');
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
      if (known) return keep(key, known);
      if (!work.has(key) && work.size() >= mostWaiting) return undefined;
      return keep(key, await work.join(key, signal, (stop) => inQueue(() => make(read, stop))));
    },
  };
}
