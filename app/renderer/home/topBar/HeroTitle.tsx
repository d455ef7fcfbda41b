/*
 * Draws the headline of Home and plays its entrance. On the first showing each letter is a span of
 * its own, which `comeIn` finds by `data-letter` and animates; when that ends, the title is
 * redrawn as plain text. `hasCome` lives outside the component, so a later mount starts plain at
 * once, as does one under reduced motion.
 */
import { useEffect, useRef, useState } from 'react';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { playCodeFlip } from '../motion/codeFlip.ts';
import { dropSign } from '../motion/dropSign.ts';
import { useStart } from '../start/startStore.ts';

const words = 'What’s the next film?';

/** The title comes out of code once, when the app begins; its last sign is late, and in a hurry. */
let hasCome = reducedMotion();

/**
 * Two animations run one after the other: the flip of all letters but the last, then the drop of
 * that last one, the question mark. `onEnd` runs only if the drop finishes; a cancelled drop
 * rejects `finished`, which is swallowed.
 */
function comeIn(title: HTMLElement, onEnd: () => void): () => void {
  const letters = [...title.querySelectorAll<HTMLElement>('[data-letter]')];
  const sign = letters.pop()!;
  let stop = playCodeFlip(letters, () => {
    const drop = dropSign(title, letters.at(-1)!, sign);
    stop = () => drop.cancel();
    drop.finished.then(onEnd, () => {});
  });
  // Reads `stop` at the moment of cleanup, so it ends whichever of the two animations is then
  // running.
  return () => stop();
}

const letterLook =
  'relative inline-block whitespace-pre data-[state=code]:text-transparent data-[state=hidden]:text-transparent data-[state=code]:after:absolute data-[state=code]:after:inset-0 data-[state=code]:after:text-center data-[state=code]:after:font-mono data-[state=code]:after:text-[0.78em] data-[state=code]:after:text-ink-3 data-[state=code]:after:content-[attr(data-code)]';

export function HeroTitle() {
  const title = useRef<HTMLHeadingElement>(null);
  const [plain, setPlain] = useState(hasCome);
  const dragging = useStart((start) => start.dragging);
  useEffect(() => {
    if (plain) return;
    return comeIn(title.current!, () => {
      // Set only at the end: an entrance cut short by an unmount plays again on the next mount.
      hasCome = true;
      setPlain(true);
    });
  }, [plain]);
  return (
    <h1
      ref={title}
      data-home-hero
      data-dim={dragging || undefined}
      aria-label={words}
      className="cut-wide text-hero whitespace-nowrap transition-opacity data-dim:opacity-35"
    >
      {plain
        ? words
        : words.split('').map((letter, place) => (
            <span key={place} aria-hidden data-letter data-state="hidden" className={letterLook}>
              {letter}
            </span>
          ))}
    </h1>
  );
}
