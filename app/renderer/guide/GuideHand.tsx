import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { useEffect, useRef, type CSSProperties } from 'react';
import { REST_ANGLE, showGuideIn } from './guideHand.ts';

/** Pixels. */
const SIZE = 30;

/** Zibbo over everything else, and nothing to press. He is moved past React. */
export function GuideHand() {
  const body = useRef<HTMLDivElement>(null);
  const words = useRef<HTMLDivElement>(null);
  useEffect(() => showGuideIn({ body: body.current!, words: words.current! }), []);
  return (
    <div
      aria-hidden
      data-guide
      className="pointer-events-none fixed top-0 left-0 z-(--layer-guide-cursor) opacity-0 transition-opacity duration-(--time-leave) data-out:opacity-100 [:root:has([data-screens][inert])_&]:invisible"
    >
      <div ref={body} className="absolute origin-top-left drop-shadow-[0_2px_5px_rgb(0_0_0/0.35)]">
        <GuideFigure />
      </div>
      <div
        ref={words}
        className="absolute top-5 left-5 w-max max-w-63 truncate rounded-panel bg-raised px-2.5 py-1.5 text-tool text-ink shadow-pop empty:hidden data-before:right-5 data-before:left-auto"
      />
    </div>
  );
}

/** His tip is at the corner of what he lies in. */
function GuideFigure() {
  return (
    <div style={{ translate: `-50% ${-0.14 * SIZE}px` }}>
      <Zibbo size={SIZE} />
    </div>
  );
}

/** Where he stays while something lasts. He is away from there as long as the hand is out. */
export function GuideAtRest({
  style,
  ...marks
}: {
  style: CSSProperties;
  'data-run-guide'?: string;
  'data-ruler-visit'?: string;
}) {
  return (
    <div
      aria-hidden
      {...marks}
      style={style}
      className="absolute transition-opacity duration-(--time-leave) starting:opacity-0 [:root:has([data-guide][data-out])_&]:opacity-0"
    >
      <div
        className="absolute origin-top-left drop-shadow-[0_2px_5px_rgb(0_0_0/0.35)]"
        style={{ rotate: `${REST_ANGLE + 90}deg` }}
      >
        <GuideFigure />
      </div>
    </div>
  );
}
