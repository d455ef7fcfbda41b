import { OpeningCover } from '../frame/screens/OpeningCover.tsx';
import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { uncover, useCovered } from '../frame/project/coveredProject.ts';
import { useProject } from '../frame/project/projectSession.ts';
import { usePausedPreview } from '../stage/PausedPreview.tsx';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';

/** Milliseconds after which the screen shows what there is. */
const longest = 8_000;
/** Of the bar: where the film's page begins to load, and what only the painted film may pass. */
const [begins, most] = [0.5, 0.95];
/** Milliseconds in which a film's page usually comes most of its way. */
const usual = 1_500;

/** Covers the window while the film of a project that has just arrived is loaded. */
export function OpeningScreen() {
  const { id } = useFilm();
  const name = useProject()?.name ?? '';
  const isCovered = useCovered((covered) => covered.id === id);
  const isPainted = usePlayer(({ at }) => at === 'painted');
  const [paused] = usePausedPreview();
  // A paused one is painted only when the person wants it.
  const isOver = isPainted || paused;
  useEffect(() => {
    if (isCovered && isOver) uncover();
  }, [isCovered, isOver]);
  return isCovered && !isOver ? createPortal(<Loading name={name} />, document.body) : null;
}

function Loading({ name }: { name: string }) {
  const { player } = useFilm();
  const [fraction, setFraction] = useState(begins);
  const begun = useRef<number>(undefined);
  useEffect(() => {
    const since = performance.now();
    let frame = requestAnimationFrame(function follow(now) {
      const { at, ended, failures } = player.store.getState();
      if (ended || failures.length > 0 || now - since > longest) return uncover();
      if (at !== 'empty') {
        begun.current ??= now;
        const way = 1 - Math.exp((begun.current - now) / usual);
        // Whole percents: the page is drawn anew only where the bar moves.
        const reached = Math.round(100 * Math.min(most, begins + (most - begins) * way)) / 100;
        setFraction((before) => Math.max(before, reached));
      }
      frame = requestAnimationFrame(follow);
    });
    return () => cancelAnimationFrame(frame);
  }, [player]);
  return <OpeningCover name={name} fraction={fraction} data-opening-screen />;
}
