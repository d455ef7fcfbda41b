import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { createVideoPool } from './videoPool.ts';

const BUDGET_BYTES = 64 * 2 ** 20;
const MOST_SOURCES = 4;
const TOLERANCE: Seconds = 1e-6;

interface Frame {
  source: string;
  image: ImageBitmap;
  timestamp: Seconds;
  duration: Seconds;
  pins: number;
}

const bytesOf = ({ width, height }: ImageBitmap) => width * height * 4;
const aborted = (message: string) => new DOMException(message, 'AbortError');

/** Exact frames of standing footage. It reads on from the last one and keeps what it has read, which a video element does not. */
export function createPausedVideoDecoder(pool = createVideoPool()) {
  /** The one that was used longest ago first. */
  const frames = new Set<Frame>();
  let isDisposed = false;

  /** Answers whether there is room for so many more bytes. */
  function evict(wanted: number): boolean {
    let bytes = [...frames].reduce((sum, { image }) => sum + bytesOf(image), wanted);
    for (const frame of frames) {
      if (bytes <= BUDGET_BYTES) break;
      if (frame.pins > 0) continue;
      bytes -= bytesOf(frame.image);
      frames.delete(frame);
      frame.image.close();
    }
    return bytes <= BUDGET_BYTES;
  }

  const cached = (source: string, time: Seconds) =>
    [...frames].find((frame) => {
      const into = time - frame.timestamp + TOLERANCE;
      return frame.source === source && into >= 0 && into < frame.duration;
    });

  function pin(frame: Frame) {
    frames.delete(frame);
    frames.add(frame);
    frame.pins += 1;
    let isReleased = false;
    return {
      image: frame.image,
      release() {
        if (!isReleased) frame.pins -= 1;
        isReleased = true;
      },
    };
  }

  async function decodeOne({ source, time }: { source: string; time: Seconds }, signal: AbortSignal) {
    if (!source) throw new Error('Preview source unavailable');
    const known = cached(source, time);
    if (known) return pin(known);
    return pool.use(source, async (video) => {
      signal.throwIfAborted();
      const meanwhile = cached(source, time);
      if (meanwhile) return pin(meanwhile);
      const picture = await video.pictureAt(time);
      if (!isDisposed && evict(bytesOf(picture.image))) return pin({ ...picture, source, pins: 0 });
      picture.image.close();
      throw isDisposed ? aborted('Preview disposed') : new Error('Preview frame budget reached');
    });
  }

  function suspend() {
    pool.closeAll();
    evict(BUDGET_BYTES);
  }

  return {
    /** All frames, in the order asked, or none. Each is released by its taker. */
    async decode(requests: readonly { source: string; time: Seconds }[], signal: AbortSignal) {
      if (isDisposed) throw aborted('Preview disposed');
      signal.throwIfAborted();
      if (new Set(requests.map(({ source }) => source)).size > MOST_SOURCES)
        throw new Error('Preview decoder budget reached');
      const ends = await Promise.allSettled(requests.map((request) => decodeOne(request, signal)));
      const decoded = ends.flatMap((end) => (end.status === 'fulfilled' ? [end.value] : []));
      const failed = ends.find((end) => end.status === 'rejected');
      if (!failed && !signal.aborted && !isDisposed) return decoded;
      for (const { release } of decoded) release();
      throw failed?.reason ?? aborted('Preview cancelled');
    },
    /** Gives back its files and its frames; it may be used again. */
    suspend,
    dispose() {
      isDisposed = true;
      suspend();
    },
  };
}
