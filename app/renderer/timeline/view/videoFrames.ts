import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';

interface FramesWanted {
  src: string;
  path: ProjectPath;
  times: readonly Seconds[];
  signal: AbortSignal;
}

/** Pixels; a strip is never taller on the screen. */
const FRAME = { width: 128, height: 72 };
const MOST_KEPT = 1_500;

/** By path and tenth of a second: the address of a file changes with each load, its pictures do not. */
const kept = new Map<string, ImageBitmap>();

/** One decoder for all strips: a dozen of them would take the film's. */
let last: Promise<void> = Promise.resolve();

/** Hands over each frame as soon as it is there, known ones at once. */
export async function readFrames(
  { src, path, times, signal }: FramesWanted,
  draw: (index: number, frame: ImageBitmap) => void,
): Promise<void> {
  const nameOf = (time: Seconds) => `${path} ${time.toFixed(1)}`;
  const missing = times.flatMap((time, index) => {
    const frame = kept.get(nameOf(time));
    if (frame) draw(index, frame);
    return frame ? [] : [index];
  });
  if (missing.length === 0) return;
  last = last.then(read, read);
  await last;

  async function read(): Promise<void> {
    if (signal.aborted) return;
    const video = document.createElement('video');
    video.muted = true;
    video.preload = 'auto';
    video.src = src;
    try {
      await happens(video, 'loadeddata');
      for (const index of missing) {
        if (signal.aborted) return;
        video.currentTime = times[index]!;
        await happens(video, 'seeked');
        const frame = await createImageBitmap(video, { resizeWidth: FRAME.width, resizeHeight: FRAME.height });
        kept.set(nameOf(times[index]!), frame);
        draw(index, frame);
      }
      for (const oldest of kept.keys()) {
        if (kept.size <= MOST_KEPT) break;
        kept.delete(oldest);
      }
    } catch (failure) {
      console.warn('[timeline] no frames of', path, failure);
    } finally {
      video.removeAttribute('src');
      video.load();
    }
  }
}

function happens(video: HTMLVideoElement, event: 'loadeddata' | 'seeked'): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new Error(video.error?.message ?? 'unreadable')), { once: true });
  });
}
