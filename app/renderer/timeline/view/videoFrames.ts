/*
 * Draws still pictures of a recording at the asked times, from the frame store where they are
 * known and otherwise out of a video element that is never put on the page. Known frames are drawn
 * at once, and the indices still missing go as one job into a queue shared by all readers.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FrameReader } from './Filmstrip.tsx';
import { createFrameQueue, FRAME, keepFrame, knownFrame } from './frameStore.ts';

const queue = createFrameQueue();

/** Frames of a recording. Its address changes with each load of the film, its pictures do not. */
export function videoFrames(src: string, path: ProjectPath): FrameReader {
  return async (times, draw, signal) => {
    // Times are rounded to a tenth of a second, so 3.02 and 3.04 share one kept frame, "3.0".
    const names = times.map((time) => `${path} ${time.toFixed(1)}`);
    const missing = names.flatMap((name, index) => {
      const frame = knownFrame(name);
      if (frame) draw(index, frame);
      return frame ? [] : [index];
    });
    if (missing.length > 0) await queue(read);

    async function read(): Promise<void> {
      if (signal.aborted) return;
      const video = document.createElement('video');
      video.muted = true;
      video.preload = 'auto';
      video.src = src;
      try {
        await happens(video, 'loadeddata');
        for (const index of missing) {
          // Leaving here still runs the cleanup below, and frames taken so far stay kept.
          if (signal.aborted) return;
          video.currentTime = times[index]!;
          await happens(video, 'seeked');
          const frame = await createImageBitmap(video, { resizeWidth: FRAME.width, resizeHeight: FRAME.height });
          keepFrame(names[index]!, frame);
          draw(index, frame);
        }
      } catch (failure) {
        // A failure ends here: the caller's promise still resolves, with the frames drawn until
        // then.
        console.warn('[timeline] no frames of', path, failure);
      } finally {
        // Without a source, load() makes the element let go of the recording.
        video.removeAttribute('src');
        video.load();
      }
    }
  };
}

function happens(video: HTMLVideoElement, event: 'loadeddata' | 'seeked'): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener('error', () => reject(new Error(video.error?.message ?? 'unreadable')), { once: true });
  });
}
