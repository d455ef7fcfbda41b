/*
 * Reserves a 26 pixel slot in the ask card and calls the guide to it, tracking through `onLanded`
 * and `onAway` whether it stands there.
 */
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { useEffect, useRef, useState } from 'react';
import { neighbour } from '../../composer/neighbours.ts';
import { landAtAsk } from '../../composer/guide/landAtAsk.ts';

/** Pixels. */
const SIZE = 26;

/** Zibbo's place in the ask. The guide flies there after `afterMs`; where there is none, its picture stands in. */
export function ZibboAskLanding({ afterMs, jobId }: { jobId: string; afterMs: number }) {
  const slot = useRef<HTMLSpanElement>(null);
  const [isHeld, setHeld] = useState(false);
  const guide = neighbour('guide');
  useEffect(() => {
    const visit = { afterMs, size: SIZE, onLanded: () => setHeld(true), onAway: () => setHeld(false) };
    // What `landAtAsk` returns becomes the effect's cleanup, so React runs it before a changed
    // delay or guide starts a new visit. With no guide nothing is started.
    return guide && landAtAsk(guide, slot.current!, visit);
  }, [afterMs, guide]);
  return (
    <span
      ref={slot}
      data-zibbo-ask-slot={jobId}
      data-zibbo-ask-held={isHeld || !guide || undefined}
      className="flex-none transition-opacity starting:opacity-0"
      style={{ width: SIZE, height: SIZE, transitionDelay: `${afterMs}ms` }}
    >
      {!guide && <Zibbo size={SIZE} />}
    </span>
  );
}
