import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { memo, useEffect, useRef } from 'react';
import { mediaAssets } from '../../studio/media/mediaAssets.ts';
import type { FrameAt } from './stripFrames.ts';

interface FilmstripProps {
  frameAt: FrameAt;
  from: Seconds;
  seconds: Seconds;
}

/** Frames side by side, each from the time over which it stands. They appear as they are read, over the old ones. */
export const Filmstrip = memo(function Filmstrip({ frameAt, from, seconds }: FilmstripProps) {
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const element = canvas.current!;
    let leases: { release: () => void }[] = [];
    const draw = () => {
      const { left, width, height } = element.getBoundingClientRect();
      if (width === 0 || height === 0) return;
      const size = {
        width: Math.round(Math.min(width * devicePixelRatio, 8_000)),
        height: Math.round(height * devicePixelRatio),
      };
      if (element.width !== size.width || element.height !== size.height) Object.assign(element, size);
      const context = element.getContext('2d')!;
      const frameWidth = (height * 16) / 9;
      const drawnWidth = (frameWidth * size.width) / width;
      const before = leases;
      leases = Array.from({ length: Math.ceil(width / frameWidth) }, (_, at) => {
        const time = Math.min(from + ((at + 0.5) * frameWidth * seconds) / width, from + seconds - 0.05);
        const x = left + at * frameWidth;
        const request = {
          ...frameAt(time),
          priority: x > -frameWidth && x < innerWidth ? 'visible' : 'overscan',
        } as const;
        const show = () => {
          const frame = mediaAssets.getSnapshot(request);
          if (frame.status === 'ready') context.drawImage(frame.value, at * drawnWidth, 0, drawnWidth, size.height);
        };
        show();
        return mediaAssets.acquire(request, show);
      });
      for (const lease of before) lease.release();
    };
    // While a clip is trimmed its width changes with every frame.
    let timer: ReturnType<typeof setTimeout>;
    const observer = new ResizeObserver(() => {
      clearTimeout(timer);
      timer = setTimeout(draw, 120);
    });
    observer.observe(element);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
      for (const lease of leases) lease.release();
    };
  }, [frameAt, from, seconds]);

  return <canvas ref={canvas} aria-hidden className="block size-full" />;
});
