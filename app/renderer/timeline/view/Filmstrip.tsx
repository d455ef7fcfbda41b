import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { memo, useEffect, useRef } from 'react';

/** Hands over the frame of each time as soon as it is there. */
export type FrameReader = (
  times: readonly Seconds[],
  draw: (index: number, frame: ImageBitmap) => void,
  signal: AbortSignal,
) => Promise<void>;

interface FilmstripProps {
  read: FrameReader;
  from: Seconds;
  seconds: Seconds;
}

/** Frames side by side, each from the time over which it stands. They appear as they are read. */
export const Filmstrip = memo(function Filmstrip({ read, from, seconds }: FilmstripProps) {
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
      const show = (at: number, frame: ImageBitmap) =>
        context.drawImage(frame, at * frameWidth * scale, 0, frameWidth * scale, element.height);
      void read(times, show, reading.signal);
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
  }, [read, from, seconds]);

  return <canvas ref={canvas} aria-hidden className="block size-full" />;
});
