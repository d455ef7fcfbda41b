import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { endOf } from '../studio/tracks/trims.ts';

/** Half a frame of 60 a second: where the playhead stands already. */
const HERE = 1 / 120;
const PLACES = '[data-stage], [aria-label="Timeline"]';

/** The arrows up and down take the playhead to the cut before it and after it. Lists of the page keep theirs. */
export function seekToCut({ altKey, ctrlKey, key, metaKey, shiftKey, target }: KeyboardEvent, film: Film): boolean {
  const way = { ArrowUp: -1, ArrowDown: 1 }[key];
  const isHere = target === document.body || (target instanceof Element && target.closest(PLACES) !== null);
  if (way === undefined || altKey || ctrlKey || metaKey || shiftKey || !isHere) return false;
  const { player } = film;
  const now = player.playhead.time();
  const cuts = useStudio.getState().elements.flatMap((clip) => [clip.start, endOf(clip)]);
  const ahead = [0, ...cuts, player.store.getState().duration].filter((time) => (time - now) * way > HERE);
  if (ahead.length > 0) player.seek(way > 0 ? Math.min(...ahead) : Math.max(...ahead));
  return true;
}
