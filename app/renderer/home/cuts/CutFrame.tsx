/*
 * Paints one frame of a clip over the still of its video. The frame comes from the shared store in
 * clipFrames, perhaps much later, and is painted once it is there and again whenever the element
 * changes its size.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { frameOf } from './clipFrames.ts';
import type { Cut } from './cut.ts';

interface CutFrameProps {
  clip: string;
  still: string | null;
  cut: Cut;
  /**
   * Without it the frame is taken one second into the cut, or at its middle if that comes sooner:
   * 10 to 14 gives 11, 10 to 11 gives 10.5.
   */
  at?: Seconds;
  className?: string;
}

/** What a cut shows: the still of its video until its own frame is there. */
export function CutFrame({ at, className = '', clip, cut, still }: CutFrameProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // Most have just changed at their first frame.
  const time = at ?? cut.from + Math.min(1, (cut.to - cut.from) / 2);
  // A frame that is already kept shows at once; only one that had to be waited for fades in.
  const [shown, setShown] = useState<'no' | 'fades' | 'there'>(() => (frameOf(clip, time).canvas ? 'there' : 'no'));
  useEffect(() => {
    const frame = frameOf(clip, time);
    const place = canvas.current!;
    let isGone = false;
    function paint() {
      const { canvas: picture } = frame;
      // A failed frame leaves the still visible. Without a width there is nothing to paint on yet,
      // and the observer calls again when there is.
      if (isGone || !picture || place.clientWidth === 0) return;
      place.width = Math.round(place.clientWidth * devicePixelRatio);
      place.height = Math.round(place.clientHeight * devicePixelRatio);
      // The larger scale fills the place and the rest hangs over evenly: 480 by 270 in 200 by 200
      // is scaled by 0.74 to about 356 by 200, starting at -78.
      const scale = Math.max(place.width / picture.width, place.height / picture.height);
      const [width, height] = [picture.width * scale, picture.height * scale];
      place.getContext('2d')!.drawImage(picture, (place.width - width) / 2, (place.height - height) / 2, width, height);
      setShown((was) => (was === 'no' ? 'fades' : was));
    }
    // frameOf attached its own handler to this promise first, so frame.canvas is filled in before
    // paint reads it.
    void frame.coming.then(paint);
    const sizes = new ResizeObserver(paint);
    sizes.observe(place);
    return () => {
      isGone = true;
      sizes.disconnect();
    };
  }, [clip, time]);
  return (
    <span className={`relative block overflow-hidden bg-stage ${className}`}>
      {still && <img alt="" src={still} draggable={false} className="size-full object-cover" />}
      <canvas
        ref={canvas}
        className={`absolute inset-0 size-full ${shown === 'no' ? 'opacity-0' : ''} ${shown === 'fades' ? 'transition-opacity duration-(--time-move)' : ''}`}
      />
    </span>
  );
}
