import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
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
  const rows = useStore(draftOf(useFilm().path), (draft) => draft.rows);
  const last = frames.length - 1;
  const seconds = at === null ? undefined : frames[at]?.seconds;

  useEffect(() => {
    if (!playing || seconds === undefined) return;
    const timer = setTimeout(
      () => (at === last ? useBoard.setState({ playing: false }) : showFrame(at! + 1)),
      seconds * 1000,
    );
    return () => clearTimeout(timer);
  }, [at, last, playing, seconds]);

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
      <ol className="flex h-10 min-w-0 flex-1 gap-0.5">
        {frames.map((frame, place) => {
          const { count } = notesOn(rows, frame.number);
          const notes = count > 0 ? `, ${count} ${count === 1 ? 'note' : 'notes'}` : '';
          return (
            <li key={frame.number} className="min-w-1 basis-0" style={{ flexGrow: frame.seconds }}>
              <button
                type="button"
                aria-label={`${frameName(frame)}${notes}`}
                aria-current={place === at ? 'step' : undefined}
                title={frame.title || undefined}
                onClick={() => showFrame(place)}
                className="relative size-full overflow-hidden rounded-clip opacity-70 transition-opacity hover:opacity-100 aria-[current]:opacity-100 aria-[current]:inset-ring-2 aria-[current]:ring-2 aria-[current]:ring-ink"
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
