import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { memo, useEffect, useRef } from 'react';
import { readFrames } from './videoFrames.ts';

interface FilmstripProps {
  src: string;
  path: ProjectPath;
  from: Seconds;
  seconds: Seconds;
}

/** Frames of a recording side by side, each from the time over which it stands. They appear as they are read. */
export const Filmstrip = memo(function Filmstrip({ src, path, from, seconds }: FilmstripProps) {
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    const element = canvas.current!;
    let reading = new AbortController();
    const draw = () => {
      reading.abort();
      reading = new AbortController();
      const { clientWidth: width, clientHeight: height } = element;
      if (width === 0 || height === 0) return;
      const ratio = devicePixelRatio;
      element.width = Math.min(width * ratio, 8_000);
      element.height = height * ratio;
      const scale = element.width / width;
      const context = element.getContext('2d')!;
      const frameWidth = (height * 16) / 9;
      const times = Array.from({ length: Math.ceil(width / frameWidth) }, (_, at) =>
        Math.min(from + ((at + 0.5) * frameWidth * seconds) / width, from + seconds - 0.05),
      );
      void readFrames({ src, path, times, signal: reading.signal }, (at, frame) => {
        context.drawImage(frame, at * frameWidth * scale, 0, frameWidth * scale, element.height);
      });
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
      reading.abort();
      observer.disconnect();
    };
  }, [src, path, from, seconds]);

  return <canvas ref={canvas} aria-hidden className="block size-full" />;
});
