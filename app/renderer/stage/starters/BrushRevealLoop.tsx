/*
 * Shows one sample as a playing clip and, after a hold, paints the next one over it through a
 * brush-shaped mask. The end of the painting raises the counter, which swaps the samples, mounts a
 * new video and starts the effect again, so each round sets off the next. With reduced motion
 * there is neither clip nor timer, and the first picture stays.
 */
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useId, useRef, useState } from 'react';
import { brushPath } from './sketch.ts';

const HOLD_MS = 2_600;
const REVEAL_MS = 900;
const HIDDEN_MS = 250;

/** Samples, each painted over the one before. A sample is an address to which ".webp" and ".mp4" are added. */
export function BrushRevealLoop({ w, h, samples }: { w: number; h: number; samples: readonly string[] }) {
  const isStill = useReducedMotion();
  const [shown, setShown] = useState(0);
  const clip = useRef<HTMLVideoElement>(null);
  const brush = useRef<SVGGElement>(null);
  const id = useId();
  // The counter only grows, and the remainder wraps it: with three samples, a count of 2 gives the
  // third and then the first. An empty list would give no sample at all.
  const [sample, next] = [0, 1].map((ahead) => samples[(shown + ahead) % samples.length]!);
  const { d, band, bristles } = brushPath(w, h);

  useEffect(() => {
    if (isStill) return;
    let painting: Animation | undefined;
    let timer = setTimeout(function reveal() {
      // While the page is hidden nothing is painted; it looks again every 250 ms.
      if (document.hidden) return void (timer = setTimeout(reveal, HIDDEN_MS));
      clip.current?.pause();
      // Each path counts as length 1 with a dash just as long, so moving the offset from 1 to 0
      // draws the strokes from start to end.
      painting = brush.current!.animate({ strokeDashoffset: [1, 0] }, { duration: REVEAL_MS, fill: 'forwards' });
      painting.addEventListener('finish', () => setShown(shown + 1));
    }, HOLD_MS);
    // Cancelling also drops the forwards fill, so the mask closes again. Otherwise the sample
    // after next would show at once.
    return () => {
      clearTimeout(timer);
      painting?.cancel();
    };
  }, [shown, isStill]);

  const whole = 'absolute inset-0 size-full object-cover';
  return (
    <>
      <img src={`${sample}.webp`} alt="" className={whole} />
      {!isStill && (
        <video
          ref={clip}
          key={shown}
          src={`${sample}.mp4`}
          poster={`${sample}.webp`}
          autoPlay
          muted
          playsInline
          className={whole}
        />
      )}
      <svg aria-hidden viewBox={`0 0 ${w} ${h}`} preserveAspectRatio="none" className={whole}>
        <filter id={`${id}soft`}>
          <feGaussianBlur stdDeviation={band * 0.05} />
        </filter>
        <mask id={id} maskUnits="userSpaceOnUse" x={0} y={0} width={w} height={h}>
          <g
            ref={brush}
            filter={`url(#${id}soft)`}
            fill="none"
            stroke="white"
            strokeLinecap="round"
            strokeDasharray="1 2"
            strokeDashoffset={1.01}
          >
            {bristles.map(({ dy, width }) => (
              <path key={dy} d={d} pathLength={1} strokeWidth={width} transform={`translate(0 ${dy})`} />
            ))}
          </g>
        </mask>
        <image href={`${next}.webp`} width={w} height={h} preserveAspectRatio="xMidYMid slice" mask={`url(#${id})`} />
      </svg>
    </>
  );
}
