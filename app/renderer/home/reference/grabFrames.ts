import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import type { Shape } from './recreate.ts';

interface Frame {
  src: string;
  at: Seconds;
}

export interface VideoFacts {
  shape: Shape;
  seconds: Seconds;
}

/** Nothing for one without a picture. */
export function factsOfVideo({ duration, videoHeight, videoWidth }: HTMLVideoElement): VideoFacts | undefined {
  if (!videoHeight || !videoWidth) return undefined;
  const shape = videoWidth === videoHeight ? 'square' : videoWidth > videoHeight ? 'landscape' : 'portrait';
  return { shape, seconds: Number.isFinite(duration) ? duration : 30 };
}

interface Grabbed {
  frames: Frame[];
  facts: VideoFacts;
}

const width = 240;
const longestMs = 30_000;
/** Of a channel's 255: a picture that differs less from itself is a fade, or empty. */
const leastSpread = 6;

/** Where pictures are taken when nothing else says so: twice as many as are wanted, since some will be empty. */
const evenly = (count: number, seconds: Seconds) =>
  Array.from({ length: 2 * count }, (_, at) => ((at + 0.5) / (2 * count)) * seconds);

/** Evenly thinned to so many. */
function thinned<Item>(items: readonly Item[], count: number): Item[] {
  const step = Math.max(1, items.length / count);
  return items.filter((_, at) => at % step < 1).slice(0, count);
}

/**
 * Pictures out of a video: at the given moments, else a few from all of it. Null when it cannot be read. One video
 * element is used for all of them and let go of in any case.
 */
async function grabFrames(address: string, moments: readonly Seconds[]): Promise<Grabbed | null> {
  const video = Object.assign(document.createElement('video'), {
    crossOrigin: 'anonymous',
    muted: true,
    preload: 'auto',
  });
  try {
    video.src = address;
    await heard(video, 'loadeddata');
    const { videoHeight, videoWidth } = video;
    // Of a recording that was just made, the browser does not know the length.
    const facts = factsOfVideo(video);
    if (!facts) return null;
    const { seconds } = facts;
    const count = videoWidth >= videoHeight ? 4 : 7;
    const canvas = Object.assign(document.createElement('canvas'), {
      width,
      height: Math.round((width * videoHeight) / videoWidth),
    });
    const frames: Frame[] = [];
    for (const at of moments.length > 0 ? moments : evenly(count, seconds)) {
      const seeked = heard(video, 'seeked');
      video.currentTime = Math.min(at, Math.max(0, seconds - 0.05));
      await seeked;
      const pen = canvas.getContext('2d', { willReadFrequently: true })!;
      pen.drawImage(video, 0, 0, canvas.width, canvas.height);
      if (moments.length > 0 || !isEmpty(pen.getImageData(0, 0, canvas.width, canvas.height).data))
        frames.push({ src: canvas.toDataURL('image/webp', 0.8), at });
    }
    return { frames: moments.length > 0 ? frames : thinned(frames, count), facts: factsOfVideo(video) ?? facts };
  } catch (failure) {
    console.warn('[reference analysis] frames not grabbed:', failure);
    return null;
  } finally {
    video.removeAttribute('src');
    video.load();
  }
}

const heard = (video: HTMLVideoElement, event: string) =>
  new Promise<void>((settle, fail) => {
    const late = setTimeout(fail, longestMs, new Error(`No ${event} within ${longestMs} ms`));
    const end = (then: () => void) => () => {
      clearTimeout(late);
      then();
    };
    video.addEventListener(event, end(settle), { once: true });
    video.addEventListener(
      'error',
      end(() => fail(new Error(video.error?.message || 'It cannot be played'))),
      {
        once: true,
      },
    );
  });

function isEmpty(pixels: Uint8ClampedArray): boolean {
  let [least, most] = [255, 0];
  for (let at = 0; at < pixels.length; at += 4 * 97) {
    const light = (pixels[at]! + pixels[at + 1]! + pixels[at + 2]!) / 3;
    least = Math.min(least, light);
    most = Math.max(most, light);
  }
  return most - least < leastSpread;
}

const grabbed = new Map<string, Promise<Grabbed | null>>();

/** The same for what draws them; undefined until they are there. */
export function useFrames(address: string | null | undefined, moments: readonly Seconds[]) {
  const [found, setFound] = useState<{ key: string; there: Grabbed | null }>();
  const key = JSON.stringify([address, moments]);
  useEffect(() => {
    const [video, wanted] = JSON.parse(key) as [string | null, Seconds[]];
    if (!video) return;
    let isOver = false;
    const grabbing = grabbed.get(key) ?? grabFrames(video, wanted);
    grabbed.set(key, grabbing);
    void grabbing.then((there) => {
      if (there === null) grabbed.delete(key);
      if (!isOver) setFound({ key, there });
    });
    return () => void (isOver = true);
  }, [key]);
  return found?.key === key ? found.there : undefined;
}
