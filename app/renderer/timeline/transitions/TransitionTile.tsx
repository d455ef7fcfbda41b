/*
 * Shows a transition on two stacked pictures by setting the time of its animations by hand. `show`
 * is the one place that moves them: once for the picture at rest, then on each frame while the
 * pointer is over the tile. Entering or leaving changes `isPlaying`, which tears the animations
 * down and builds them anew.
 */
import { playTransition } from '@vantora/core/transitions/playTransition.ts';
import { TRANSITIONS, type TransitionName } from '@vantora/core/transitions/transitions.data.ts';
import { useEffect, useRef, useState } from 'react';
import { reducedMotion } from '../../frame/motionPreference.ts';

interface TransitionTileProps {
  name: TransitionName;
  /** Of the two clips: addresses. */
  pictures: readonly [before: string, after: string];
  chosen: boolean;
  onPick: () => void;
}

/** Seconds that one round lasts, with a rest on either picture. */
const [ROUND, BEGIN, END] = [1.8, 0.4, 1.4];
/** What a tile shows at rest. */
const HALFWAY = 0.85;

/** The transition itself, halfway through; under the pointer it plays. */
export function TransitionTile({ name, pictures, chosen, onPick }: TransitionTileProps) {
  // The refs stay the same objects from render to render, so listing them as dependencies does not
  // restart the effect.
  const [before, after] = [useRef<HTMLDivElement>(null), useRef<HTMLDivElement>(null)];
  const [isPlaying, setPlaying] = useState(false);

  useEffect(() => {
    // Both pictures last the whole round, so the rests before and after the transition lie within
    // them too.
    const clip = (element: Element) => ({ element, start: 0, end: ROUND });
    const transition = {
      name,
      outgoing: clip(before.current!),
      incoming: clip(after.current!),
      start: BEGIN,
      end: END,
    };
    const animations = playTransition(transition, true);
    let request = 0;
    const show = (seconds: number) => {
      // Animations count in milliseconds: the 0.85 at rest becomes 850, which is 0.45 s into a
      // transition that runs from 0.4 to 1.4.
      for (const animation of animations) animation.currentTime = seconds * 1000;
      // The incoming picture lies on top and would cover the outgoing one during the first rest.
      after.current!.style.visibility = seconds < BEGIN ? 'hidden' : '';
    };
    const begun = performance.now();
    const run = (now: number) => {
      // The remainder starts the round again: 2.3 s after the beginning it shows 0.5, a tenth into
      // the transition.
      show(((now - begun) / 1000) % ROUND);
      request = requestAnimationFrame(run);
    };
    // Drawn before any frame is asked for, so it is also all that people who want less motion see.
    show(HALFWAY);
    if (isPlaying && !reducedMotion()) request = requestAnimationFrame(run);
    return () => {
      // `request` holds the latest frame asked for. Left alone, it would keep the loop going on
      // cancelled animations.
      cancelAnimationFrame(request);
      for (const animation of animations) animation.cancel();
    };
  }, [name, isPlaying, before, after]);

  const picture = (address: string) => ({ backgroundImage: `url("${address}")` });
  return (
    <button
      type="button"
      aria-pressed={chosen}
      className="group/tile flex flex-col items-start gap-1 text-micro text-ink-2 hover:text-ink aria-pressed:font-strong aria-pressed:text-ink"
      onPointerEnter={() => setPlaying(true)}
      onPointerLeave={() => setPlaying(false)}
      onClick={onPick}
    >
      <span className="relative block h-[47px] w-full overflow-hidden rounded-clip bg-stage outline-offset-1 group-aria-pressed/tile:outline-2 group-aria-pressed/tile:outline-accent">
        <span
          ref={before}
          className="absolute inset-0 bg-clip-video-edge bg-cover bg-center"
          style={picture(pictures[0])}
        />
        <span
          ref={after}
          className="absolute inset-0 bg-clip-text-edge bg-cover bg-center"
          style={picture(pictures[1])}
        />
      </span>
      {TRANSITIONS[name]}
    </button>
  );
}
