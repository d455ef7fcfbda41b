import { PAGE_PHASE } from '@vantora/studio-contracts/bridge/areas/launch.ts';
import { useEffect } from 'react';
import { advanceCover, uncover, useCovered } from '../frame/project/coveredProject.ts';
import { usePausedPreview } from '../stage/PausedPreview.tsx';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';

/** Of the bar: only the painted film may pass it. */
const most = 0.95;
/** Milliseconds in which a film's page usually comes most of its way. */
const usual = 1_500;

/** While the window is covered for a project that has just arrived: tells how far its film is, and uncovers it. */
export function ArrivingFilm() {
  const isCovered = useCovered(({ opening }) => opening !== null);
  const isPainted = usePlayer(({ at }) => at === 'painted');
  const [paused] = usePausedPreview();
  // A paused one is painted only when the person wants it.
  const isOver = isPainted || paused;
  useEffect(() => {
    if (isCovered && isOver) uncover();
  }, [isCovered, isOver]);
  return isCovered && !isOver && <Progress />;
}

function Progress() {
  const { player } = useFilm();
  useEffect(() => {
    let begun: number | undefined;
    let frame = requestAnimationFrame(function follow(now) {
      const { at, ended, failures } = player.store.getState();
      if (ended || failures.length > 0) return uncover();
      if (at !== 'empty') {
        begun ??= now;
        const way = 1 - Math.exp((begun - now) / usual);
        // Whole percents: the page is drawn anew only where the bar moves.
        advanceCover(Math.round(100 * Math.min(most, PAGE_PHASE + (most - PAGE_PHASE) * way)) / 100);
      }
      frame = requestAnimationFrame(follow);
    });
    return () => cancelAnimationFrame(frame);
  }, [player]);
  return null;
}
