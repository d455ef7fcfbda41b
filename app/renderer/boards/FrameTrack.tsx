/*
 * Draws the frames as a row of buttons whose widths follow their seconds, and plays them one after
 * another. Playing has no clock of its own: `at` and `playing` in the board store say where it
 * stands, and a timer for the current frame moves `at` on, which starts the timer for the next.
 * Buttons and keys change the same `at`, so a jump during play simply goes on from the new frame.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import { draftOf } from '../composer/draft/draftStore.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { showFrame, useBoard } from './boardStore.ts';
import { FramePicture } from './FramePicture.tsx';
import { notesOn } from './frameRow.ts';
import { frameName, type BoardFrame } from './readBoard.ts';

/** The pictures in a row, each as long as it will stand, and the button that plays them. */
export function FrameTrack({ frames }: { frames: readonly BoardFrame[] }) {
  const { at, playing } = useBoard();
  // The lines of the next message, from which each frame's count of notes is taken.
  const rows = useStore(draftOf(useFilm().path), (draft) => draft.rows);
  const last = frames.length - 1;
  // Undefined while all pictures are shown, which also keeps the timer below from starting.
  const seconds = at === null ? undefined : frames[at]?.seconds;

  // One timer for one frame. With frames of 4 and 2 seconds, the first waits 4000 ms and moves on,
  // the second waits 2000 ms and sets `playing` to false, staying on the last picture.
  useEffect(() => {
    if (!playing || seconds === undefined) return;
    const timer = setTimeout(
      () => (at === last ? useBoard.setState({ playing: false }) : showFrame(at! + 1)),
      seconds * 1000,
    );
    // Without this, a jump or a pause would leave the old timer running, and it would later move
    // on from a frame that is no longer shown.
    return () => clearTimeout(timer);
  }, [at, last, playing, seconds]);

  // Starts over from the first picture when none is open or the last one is, otherwise from where
  // it stands. Pausing leaves `at` alone, but the time already spent on the frame is not kept:
  // playing again gives it its full length.
  function play() {
    if (!playing && (at === null || at === last)) showFrame(0);
    useBoard.setState({ playing: !playing });
  }
  return (
    <nav
      aria-label="Frames"
      className="flex min-w-0 flex-1 items-center gap-1 @max-[30rem]/step:order-last @max-[30rem]/step:basis-full"
    >
      <IconButton label={playing ? 'Pause' : 'Play animatic'} onClick={play}>
        <Icon name={playing ? 'pause' : 'play'} />
      </IconButton>
      <IconButton label="Previous frame" disabled={at === null || at === 0} onClick={() => showFrame(at! - 1)}>
        <Icon name="chevronLeft" size={14} />
      </IconButton>
      <ol className="flex min-w-0 flex-1 gap-0.5">
        {frames.map((frame, place) => {
          // Adds up the lengths of the frames before it, so the label tells the time within this
          // row: after frames of 4 and 2.5 seconds the third begins at 6.5 and is shown with one
          // decimal, while a whole number gets none.
          const start = frames.slice(0, place).reduce((sum, { seconds }) => sum + seconds, 0);
          const { count } = notesOn(rows, frame.number);
          // Goes into the button's spoken name, as in ", 1 note" or ", 3 notes", since the badge
          // with the count is hidden from screen readers.
          const notes = count > 0 ? `, ${count} ${count === 1 ? 'note' : 'notes'}` : '';
          return (
            <li key={frame.number} className="@container min-w-1 basis-0" style={{ flexGrow: frame.seconds }}>
              <span
                aria-hidden
                data-frame-start
                className="figures mb-0.5 block h-3 border-l border-line-strong pl-1 text-[9px] leading-3 text-ink-3"
              >
                <span className="@max-[26px]:hidden">{filmTime(start, Number.isInteger(start) ? 0 : 1)}</span>
              </span>
              <button
                type="button"
                aria-label={`${frameName(frame)}${notes}`}
                aria-current={place === at ? 'step' : undefined}
                title={frame.title || undefined}
                onClick={() => showFrame(place)}
                className="relative h-10 w-full overflow-hidden rounded-clip opacity-70 transition-opacity hover:opacity-100 aria-[current]:opacity-100 aria-[current]:inset-ring-2 aria-[current]:ring-2 aria-[current]:ring-ink"
              >
                <FramePicture frame={frame} look="strip" />
                {count > 0 && (
                  <i
                    aria-hidden
                    className="figures absolute top-0.5 right-0.5 grid h-3.5 min-w-3.5 place-items-center rounded-full bg-solid px-1 text-[9px] leading-none font-title text-on-solid not-italic"
                  >
                    {count}
                  </i>
                )}
                {playing && place === at && (
                  <i
                    className="absolute bottom-0 left-0 h-1 w-full origin-left bg-accent transition-[scale] ease-linear starting:scale-x-0"
                    style={{ transitionDuration: `${frame.seconds}s` }}
                  />
                )}
              </button>
            </li>
          );
        })}
      </ol>
      <IconButton label="Next frame" disabled={at === last} onClick={() => showFrame((at ?? -1) + 1)}>
        <Icon name="chevronRight" size={14} />
      </IconButton>
    </nav>
  );
}
