/*
 * Marks on the film's length where text and composition clips start, and shows a small key for
 * those marks. Both exported components read the same filtered list from the studio store, so the
 * key is gone whenever there is no clip to mark. Each tick is placed by its share of the player's
 * duration, and a click that comes without a pointer press seeks the player there.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useMemo } from 'react';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { keyOf } from '../studio/clipKey.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { kindOf, shownName } from '../studio/tracks/clipKind.ts';

const colours = { text: 'bg-clip-text-edge', composition: 'bg-clip-composition-edge' };

/**
 * A clip that starts at 0 gets no tick. Handing back the kind with the clip keeps its type
 * narrowed to the two keys of `colours`.
 */
function useGraphics() {
  const elements = useStudio((studio) => studio.elements);
  return useMemo(
    () =>
      elements.flatMap((clip) => {
        const kind = kindOf(clip);
        return (kind === 'text' || kind === 'composition') && clip.start > 0 ? [{ clip, kind }] : [];
      }),
    [elements],
  );
}

/** Says what the ticks are, where there is room for the word. */
export function GraphicsKey() {
  if (useGraphics().length === 0) return null;
  return (
    <span
      role="img"
      aria-label="Graphics"
      className="mr-2 flex items-center gap-1.5 text-micro text-ink-3 @max-[40rem]:hidden"
    >
      <i className={`h-1.5 w-[3px] rounded-[1px] ${colours.text}`} />
      Graphics
    </span>
  );
}

/** Where titles and cards come in, on the film's length. */
export function GraphicTicks() {
  const { player } = useFilm();
  const duration = usePlayer((state) => state.duration);
  const locked = usePlayer((state) => state.locked);
  const ticks = useGraphics();
  // Also stops a duration that is not a number, before the division below. A clip that starts at 3
  // in a film of 12 stands at 25%.
  if (!(duration > 0)) return null;
  return (
    <div data-graphic-ticks className="pointer-events-none absolute inset-0 z-1 has-disabled:opacity-40">
      {ticks.map(({ clip, kind }) => {
        const name = `${shownName(clip)}, ${filmTime(clip.start)}`;
        return (
          <button
            key={keyOf(clip)}
            type="button"
            // The timeline has the same clips, in the road of the keys.
            tabIndex={-1}
            disabled={locked}
            data-graphic-tick={keyOf(clip)}
            data-state={kind}
            aria-label={name}
            title={name}
            data-seeks-to={clip.start}
            // A pointer's press is the bar's.
            onClick={({ detail: clicks }) => clicks === 0 && player.seek(clip.start)}
            className={`pointer-events-auto absolute top-1.5 h-1.5 w-[3px] -translate-x-1/2 rounded-[1px] after:absolute after:-inset-x-[5px] after:-inset-y-0.5 ${colours[kind]}`}
            style={{ left: `${(clip.start / duration) * 100}%` }}
          />
        );
      })}
    </div>
  );
}
