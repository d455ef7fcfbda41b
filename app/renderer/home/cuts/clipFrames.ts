/*
 * Gets still pictures out of video files by seeking hidden video elements and drawing them on
 * canvases. paintFilmStrip fills a strip tile by tile and can be stopped; frameOf hands out single
 * frames, kept by clip and time and fetched one after another. Both wait through hears, which
 * always settles, and both free their element at the end.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';

const dataMs = 8_000;
const seekMs = 4_000;
const longestSide = 480;
/** Wider pictures are cut at their side. */
const widestTile = 1.78;

/** A frame of the strip was drawn. */
const frameDrawn = 'vna-frame-drawn';

/**
 * True when the event came; false on an error, an abort or after the limit. A signal that was
 * aborted beforehand fires no event, so callers check it themselves.
 */
function hears(video: HTMLVideoElement, event: string, limitMs: number, signal?: AbortSignal): Promise<boolean> {
  return new Promise((settle) => {
    const over = new AbortController();
    const end = (came: boolean) => {
      clearTimeout(timer);
      over.abort();
      settle(came);
    };
    // The last argument is handed to end, so running out of time counts as not having come.
    const timer = setTimeout(end, limitMs, false);
    video.addEventListener(event, () => end(true), { signal: over.signal });
    video.addEventListener('error', () => end(false), { signal: over.signal });
    signal?.addEventListener('abort', () => end(false), { signal: over.signal });
  });
}

/** Lets go of its decoder: a browser has few. */
function free(video: HTMLVideoElement) {
  video.removeAttribute('src');
  video.load();
}

function openClip(clip: string): HTMLVideoElement {
  // The source is assigned last, when muted and preload are already set.
  return Object.assign(document.createElement('video'), { muted: true, playsInline: true, preload: 'auto', src: clip });
}

async function seek(video: HTMLVideoElement, to: Seconds, signal?: AbortSignal): Promise<boolean> {
  // Listens before the time is set, so that the event cannot be missed.
  const sought = hears(video, 'seeked', seekMs, signal);
  video.currentTime = to;
  return sought;
}

/** Draws pictures of a whole video side by side. Answers the stop; what never loads leaves the canvas empty. */
export function paintFilmStrip(canvas: HTMLCanvasElement, clip: string): () => void {
  const stop = new AbortController();
  const video = openClip(clip);
  void paint().finally(() => free(video));
  return () => stop.abort();

  async function paint() {
    const { signal } = stop;
    const context = canvas.getContext('2d');
    if (!(await hears(video, 'loadeddata', dataMs, signal)) || signal.aborted || !context || !video.videoHeight) return;
    canvas.width = Math.round(canvas.clientWidth * devicePixelRatio);
    canvas.height = Math.round(canvas.clientHeight * devicePixelRatio);
    const shape = Math.min(widestTile, video.videoWidth / video.videoHeight);
    // Rounded up, so tiles get narrower rather than stretched: 1200 by 96 with a 16:9 video gives
    // 7.03, so 8 tiles of 150.
    const count = Math.max(1, Math.ceil(canvas.width / (canvas.height * shape)));
    const width = canvas.width / count;
    for (let tile = 0; tile < count && !signal.aborted; tile++) {
      // Each tile shows the middle of its share: the first of 8 in 80 seconds is taken at 5. On a
      // failure the tiles drawn so far remain.
      if (!(await seek(video, ((tile + 0.5) / count) * video.duration, signal)) || signal.aborted) return;
      // What does not fit is left out on both sides.
      const [wide, high] = [video.videoWidth, video.videoHeight];
      const taken = Math.min(wide, (high * width) / canvas.height);
      const side = (wide - taken) / 2;
      // The start is rounded and the width rounded up, so no gap opens between tiles.
      context.drawImage(video, side, 0, taken, high, Math.round(tile * width), 0, Math.ceil(width), canvas.height);
      canvas.dispatchEvent(new Event(frameDrawn));
    }
  }
}

/** One frame of a clip; null when it cannot be had. Without a time, the one in its middle. */
async function grabClipFrame(clip: string, at?: Seconds): Promise<HTMLCanvasElement | null> {
  const video = openClip(clip);
  try {
    if (!(await hears(video, 'loadeddata', dataMs)) || !video.videoWidth) return null;
    const duration = Number.isFinite(video.duration) ? video.duration : 0;
    // Stays just before the end: 12 in a clip of 10 seconds becomes 9.95. An unknown length counts
    // as 0 and gives the first frame.
    const wanted = Math.max(0, Math.min(at ?? duration / 2, duration - 0.05));
    if (!(await seek(video, wanted))) return null;
    // Only ever shrinks: 1920 by 1080 becomes 480 by 270.
    const scale = Math.min(1, longestSide / Math.max(video.videoWidth, video.videoHeight));
    const canvas = Object.assign(document.createElement('canvas'), {
      width: Math.round(video.videoWidth * scale),
      height: Math.round(video.videoHeight * scale),
    });
    canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height);
    return canvas;
  } finally {
    free(video);
  }
}

/**
 * The canvas is undefined while the frame is on its way and null when it could not be had.
 */
export interface KeptFrame {
  canvas?: HTMLCanvasElement | null;
  coming: Promise<HTMLCanvasElement | null>;
}

const frames = new Map<string, KeptFrame>();
const MOST = 60;
/** One after another: each opens the clip anew. */
let last: Promise<unknown> = Promise.resolve();

export function frameOf(clip: string, at: Seconds): KeptFrame {
  // Times that agree to two decimals share a frame: 3.001 and 3.004 are both 3.00.
  const key = `${clip} ${at.toFixed(2)}`;
  const known = frames.get(key);
  if (known) return known;
  const coming = last.then(() => grabClipFrame(clip, at));
  // The failure is swallowed for the queue only, so that the next frame still gets its turn.
  last = coming.catch(() => undefined);
  const frame: KeptFrame = { coming };
  void coming.then((canvas) => (frame.canvas = canvas));
  // A Map keeps the order of insertion, so the frame added first goes, however lately it was used.
  // Whoever holds it can still paint it.
  if (frames.size >= MOST) frames.delete(frames.keys().next().value!);
  frames.set(key, frame);
  return frame;
}
