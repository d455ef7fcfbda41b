/*
 * Turns through the slides in a circle, with the running bar as the clock: when its animation
 * ends, the next slide is set. Hovering pauses that animation, and so the turning. With reduced
 * motion the bars stand full and without an animation, so the slides change by press alone.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useState } from 'react';
import { keySlides } from './keySlides.data.ts';

/** What the key is good for, one thing after another. It waits while the pointer is on it. */
export function KeyHeroCard() {
  const [at, setAt] = useState(0);
  const isStill = useReducedMotion();
  // The place stays valid as long as there is a slide, since it comes from the list itself or from
  // a remainder. With three slides, 2 is followed by (2 + 1) % 3, which is 0.
  const { icon, id, line, look, title } = keySlides[at]!;
  return (
    <section aria-label="What your key turns on" data-key-hero-card={id} className="group mt-5">
      <div className="flex items-center gap-4 rounded-panel bg-sunk p-3">
        <span aria-hidden className={`grid h-[76px] w-[124px] flex-none place-items-center rounded-control ${look}`}>
          <Icon name={icon} size={28} />
        </span>
        <span aria-live="polite" className="min-w-0">
          <b className="block text-tool font-strong tracking-wide uppercase">Unlock: {title}</b>
          <span className="text-read text-ink-2">{line}</span>
        </span>
      </div>
      <div className="mt-1 flex gap-1.5">
        {keySlides.map((slide, place) => (
          <button
            key={slide.id}
            type="button"
            aria-label={slide.title}
            aria-current={place === at ? 'step' : undefined}
            onClick={() => setAt(place)}
            className="flex h-5 flex-1 items-center"
          >
            <i className="h-[3px] w-full overflow-hidden rounded-[2px] bg-line-strong">
              {(place === at || isStill) && (
                <i
                  // A new one for each slide: its time begins anew.
                  key={at}
                  className={`block h-full origin-left bg-ink-2 ${isStill ? '' : 'animate-fill group-hover:[animation-play-state:paused]'}`}
                  onAnimationEnd={() => setAt((at + 1) % keySlides.length)}
                />
              )}
            </i>
          </button>
        ))}
      </div>
    </section>
  );
}
