/*
 * Draws the beats of a clip as ticks along its lower edge and lets them be moved or removed on the
 * chosen clip. One strip takes the presses for all ticks, and `beatAt` finds which beat is meant.
 * A drag is kept in `dragged` and shown from there; `change` writes it into the film at the end
 * and then clears it.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState, type MouseEvent, type PointerEvent } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { changedBeats, useBeats } from '../../studio/media/clipBeats.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { scaleNow, timeAt } from './timelineGeometry.ts';

/** Pixels from which the hand takes a beat. */
const REACH = 5;

interface Dragged {
  from: Seconds;
  to: Seconds;
}

/** A tick on every beat of the music. On the chosen clip they are dragged, and a double press takes one away. */
export function BeatMarks({ clip }: { clip: TimelineElement }) {
  const film = useFilm();
  const beats = useBeats(film.id, clip);
  const chosen = useStudio(({ selectedElementIds }) => selectedElementIds.has(keyOf(clip)));
  const refused = useFilmState((state) => state.locks.refused);
  const [dragged, setDragged] = useState<Dragged>();
  // Stands after the hooks, which must run in the same order on each render, and before `beatAt`,
  // whose `reduce` would throw on an empty list.
  if (beats.length === 0) return null;

  const beatAt = (pointer: Pick<PointerEvent, 'clientX'>) => {
    const time = timeAt(pointer);
    const nearest = beats.reduce((best, beat) => (Math.abs(beat - time) < Math.abs(best - time) ? beat : best));
    // Measured in pixels, so the reach in time depends on the zoom: 5 pixels are 0.1 s at 50
    // pixels a second, but 0.025 s at 200.
    return Math.abs(nearest - time) * scaleNow() <= REACH ? nearest : undefined;
  };
  async function change(step: string, beat: { from: Seconds; to?: Seconds }) {
    const changed = changedBeats(film.id, clip, beat);
    // Cleared only after the write, so that the tick does not jump back in between. Where nothing
    // has changed there is no write.
    if (changed) await film.edits.onSetElementAttributeQuiet(clip, 'data-beats', changed.value, step);
    setDragged(undefined);
  }

  function press(event: PointerEvent<HTMLElement>) {
    const from = event.button === 0 ? beatAt(event) : undefined;
    // Between two beats the clip itself is meant.
    if (from === undefined) return;
    event.stopPropagation();
    film.player.seek(Math.max(0, from));
    // Keeps a beat within its clip: in one from 10 to 14 s, a pull to 15 ends at 14.
    const within = (time: Seconds) => Math.min(clip.start + clip.duration, Math.max(clip.start, time));
    let to = from;
    followPointer(event, {
      onMove({ x }) {
        // Reckoned from where the beat was taken, not from the last move, so errors do not add up.
        to = within(from + x / scaleNow());
        setDragged({ from, to });
      },
      onEnd(kept) {
        // Less than a millisecond is a press and not a drag. Without this, each press of a double
        // click could write an edit.
        if (kept && Math.abs(to - from) > 0.001) void change('Move a beat', { from, to });
        else setDragged(undefined);
      },
    });
  }
  function takeAway(event: MouseEvent<HTMLElement>) {
    const from = beatAt(event);
    if (from === undefined) return;
    event.stopPropagation();
    // Without a `to`, the beat is taken out rather than moved.
    void change('Remove a beat', { from });
  }

  // Comparing the numbers exactly works because `from` was picked out of this same list.
  const shown = dragged ? beats.map((beat) => (beat === dragged.from ? dragged.to : beat)) : beats;
  // Thousandths of the clip's width: a beat at 11 s in a clip that starts at 10 and lasts 4 is
  // drawn at 250. The drawing stretches with the clip, so zooming needs no new path.
  const marks = shown.map((time) => `M${(((time - clip.start) / clip.duration) * 1000).toFixed(2)} 0V1`);
  return (
    <>
      <svg
        data-beats={marks.length}
        viewBox="0 0 1000 1"
        preserveAspectRatio="none"
        className="absolute inset-x-0 bottom-0 h-1 w-full"
      >
        <path d={marks.join('')} stroke="currentColor" vectorEffect="non-scaling-stroke" />
      </svg>
      {chosen && refused === null && !clip.timelineLocked && (
        <span
          data-beat-handles
          title="Drag a beat; double-click takes it away"
          className="pointer-events-auto absolute inset-x-2 -bottom-[3px] z-3 h-2.5 touch-none"
          onPointerDown={press}
          onDoubleClick={takeAway}
        />
      )}
    </>
  );
}
