/*
 * Plays a catalogue piece over the film's place, with a progress line and a clock below. The
 * status starts as loading, which keeps the layer transparent; once the piece settles, the layer
 * shows and a playing film pauses until the component goes. Whether the piece failed is also
 * written to the shared `useLookedAt` store, where its tile reads it.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import { useEffect, useRef, useState } from 'react';
import { CatalogPiece, type PieceStatus } from '../../../player/CatalogPiece.tsx';
import { useFilm } from '../../../studio/FilmContext.ts';
import { useLookedAt } from '../../../studio/store/lookedAt.ts';

/** A piece of the catalogue where the film was, which waits, and is given back as it was. */
export function PieceOnStage({ piece: { name } }: { piece: CatalogItem }) {
  const { player } = useFilm();
  const [status, setStatus] = useState<PieceStatus>('loading');
  const line = useRef<HTMLElement>(null);
  const clock = useRef<HTMLSpanElement>(null);
  const isShown = status !== 'loading';
  // It depends on `isShown` and not on the status, so a change from one settled status to another
  // does not restart the film. `wasPlaying` is read before the pause; a film that stood still
  // stays so afterwards.
  useEffect(() => {
    if (!isShown) return undefined;
    const wasPlaying = player.store.getState().playing;
    if (wasPlaying) player.pause();
    return () => {
      if (wasPlaying) player.play();
    };
  }, [isShown, player]);
  return (
    <div
      data-catalog-stage={status}
      // The film stays in sight until there is something else to see.
      className="absolute inset-0 flex flex-col bg-stage transition-opacity duration-150 data-[catalog-stage=loading]:opacity-0"
    >
      <div className="relative mx-2.5 min-h-0 flex-1">
        <CatalogPiece
          playsAlways
          name={name}
          onSettled={(ending) => {
            setStatus(ending);
            useLookedAt.setState({ hasFailed: ending === 'error' });
          }}
          onTime={(time, duration) => {
            // Line and clock are written straight to the page, which spares a render at each tick.
            // At 3 of 12 seconds the scale is 0.25; a duration of 0 gives 0 instead of a division
            // by zero.
            line.current!.style.scale = `${duration > 0 ? time / duration : 0} 1`;
            clock.current!.textContent = `${filmTime(time)} / ${filmTime(duration, 0)}`;
          }}
        />
        {status === 'error' && (
          <p role="status" className="absolute inset-0 grid place-items-center text-read text-ink-2">
            Preview unavailable
          </p>
        )}
      </div>
      <div className="h-[76px] flex-none px-3.5 pt-4 text-tool">
        <span className="block h-[3px] overflow-hidden rounded-pill bg-hover">
          <i ref={line} className="block h-full origin-left bg-ink" style={{ scale: '0 1' }} />
        </span>
        <p className="mt-3 flex justify-between text-ink-2">
          <span>The film waits at {filmTime(player.playhead.time())}</span>
          <span ref={clock} className="figures text-ink" />
        </p>
      </div>
    </div>
  );
}
