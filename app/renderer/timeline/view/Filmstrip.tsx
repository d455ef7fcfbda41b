import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { memo, useEffect, useRef } from 'react';
import { BUDGETS } from '../../studio/media/assetLoader.ts';
import { mediaAssets } from '../../studio/media/mediaAssets.ts';
import type { FrameAt } from './stripFrames.ts';

interface FilmstripProps {
  frameAt: FrameAt;
  from: Seconds;
  seconds: Seconds;
  /** Cut or trimmed, a recording shows frames that were read before. */
  ofRecording?: boolean;
}

/** Milliseconds after which a frame that could not be read is asked for again: a film may just have been changing. */
const AGAIN = BUDGETS.metadataFailureTtlMs + 1_000;

/** Frames side by side, each from the time over which it stands. They appear as they are read, over the old ones. */
export const Filmstrip = memo(function Filmstrip({ frameAt, from, ofRecording, seconds }: FilmstripProps) {
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const element = canvas.current!;
    let leases: ReturnType<typeof mediaAssets.acquire>[] = [];
    let frameWidth = 1;
    const priorityAt = (x: number) => (x > -frameWidth && x < innerWidth ? 'visible' : 'overscan');
    const draw = () => {
      const { left, width, height } = element.getBoundingClientRect();
      if (width === 0 || height === 0) return;
      const size = {
        width: Math.round(Math.min(width * devicePixelRatio, 8_000)),
        height: Math.round(height * devicePixelRatio),
      };
      const context = element.getContext('2d')!;
      if (element.width !== size.width || element.height !== size.height) {
        // Another size empties it; the old frames stand in until the new ones are read.
        const old = element.width > 0 && element.height > 0 ? (element.cloneNode() as HTMLCanvasElement) : undefined;
        old?.getContext('2d')!.drawImage(element, 0, 0);
        Object.assign(element, size);
        if (old) context.drawImage(old, 0, 0, (old.width * size.height) / old.height, size.height);
      }
      frameWidth = (height * 16) / 9;
      const drawnWidth = (frameWidth * size.width) / width;
      const step = (frameWidth * seconds) / width;
      const last = from + seconds - 0.05;
      const before = leases;
      leases = Array.from({ length: Math.ceil(width / frameWidth) }, (_, at) => {
        const middle = Math.min(from + (at + 0.5) * step, last);
        const time = ofRecording ? Math.min(Math.max(onGrid(middle, step), from), last) : middle;
        const x = left + at * frameWidth;
        const request = {
          ...frameAt(time),
          priority: priorityAt(x),
        } as const;
        const show = () => {
          const frame = mediaAssets.getSnapshot(request);
          if (frame.status === 'ready') drawCovering(context, frame.value, [at * drawnWidth, drawnWidth, size.height]);
          if (frame.status === 'error') drawSoon(AGAIN);
        };
        show();
        return mediaAssets.acquire(request, show);
      });
      for (const lease of before) lease.release();
    };
    let timer: ReturnType<typeof setTimeout>;
    const drawSoon = (milliseconds: number) => {
      clearTimeout(timer);
      timer = setTimeout(draw, milliseconds);
    };
    /** Frames that have come into sight are read first. */
    const rank = () => {
      const { left } = element.getBoundingClientRect();
      for (const [at, lease] of leases.entries()) lease.updatePriority(priorityAt(left + at * frameWidth));
    };
    let ranking: ReturnType<typeof setTimeout>;
    const rankSoon = () => {
      clearTimeout(ranking);
      ranking = setTimeout(rank, 120);
    };
    addEventListener('scroll', rankSoon, { capture: true, passive: true });
    // While a clip is trimmed its width changes with every frame.
    const observer = new ResizeObserver(() => drawSoon(120));
    observer.observe(element);
    return () => {
      clearTimeout(timer);
      clearTimeout(ranking);
      removeEventListener('scroll', rankSoon, { capture: true });
      observer.disconnect();
      for (const lease of leases) lease.release();
    };
  }, [frameAt, from, ofRecording, seconds]);

  return <canvas ref={canvas} aria-hidden className="block size-full" />;
});

/** The nearest of moments that stay the same while the scale changes a little. `step`: between two frames. */
function onGrid(time: Seconds, step: Seconds): Seconds {
  const grid = 2 ** Math.floor(Math.log2(step));
  return Math.round(time / grid) * grid;
}

/** Fills a frame's place, whatever the picture's shape. */
function drawCovering(
  context: CanvasRenderingContext2D,
  picture: ImageBitmap,
  [left, width, height]: [left: number, width: number, height: number],
) {
  const scale = Math.max(width / picture.width, height / picture.height);
  const seen = { width: width / scale, height: height / scale };
  const [x, y] = [(picture.width - seen.width) / 2, (picture.height - seen.height) / 2];
  context.clearRect(left, 0, width, height);
  context.drawImage(picture, x, y, seen.width, seen.height, left, 0, width, height);
}
