import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { useEffect, useRef } from 'react';
import { showGuideIn } from './guideHand.ts';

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
      className="pointer-events-none fixed top-0 left-0 z-(--layer-guide-cursor) opacity-0 transition-opacity duration-(--time-leave) data-out:opacity-100"
    >
      <div ref={body} className="absolute origin-top-left drop-shadow-[0_2px_5px_rgb(0_0_0/0.35)]">
        {/* His tip is the point that he is sent to. */}
        <div style={{ translate: `-50% ${-0.14 * SIZE}px` }}>
          <Zibbo size={SIZE} />
        </div>
      </div>
      <div
        ref={words}
        className="absolute top-5 left-5 w-max max-w-63 truncate rounded-panel bg-raised px-2.5 py-1.5 text-tool text-ink shadow-pop empty:hidden data-before:right-5 data-before:left-auto"
      />
    </div>
  );
}
