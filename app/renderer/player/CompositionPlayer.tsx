/*
 * Gives the player an element to put its film in and keeps that film centred and scaled to the box
 * around it. Attaching runs as a layout effect and loading as a later effect, so the player has
 * its element before it gets a page. The film keeps its own pixel size and is shrunk or enlarged
 * by a CSS scale alone.
 */
import { useEffect, useLayoutEffect, useRef } from 'react';
import type { Player } from './player.ts';

interface Props {
  player: Player;
  /** The film's page. */
  src: string;
  /** Another one loads the same page anew. */
  version?: string | number;
  title?: string;
  className?: string;
}

/** Shows a composition in a sealed frame, fitted into the box it is given. */
export function CompositionPlayer({ player, src, version = 0, title, className = '' }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const film = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => player.attach(film.current!), [player]);
  useEffect(() => player.load(src, title), [player, src, version, title]);

  useLayoutEffect(() => {
    const fit = () => {
      const { width, height } = player.store.getState().size;
      // The tighter side decides: a 1920×1080 film in a 960×600 box gets min(0.5, 0.56) = 0.5, and
      // the rest of the height stays empty.
      const scale = Math.min(box.current!.clientWidth / width, box.current!.clientHeight / height);
      // Written this way round to catch NaN as well as 0, as when the box or the film has no size
      // yet.
      if (!(scale > 0)) return;
      Object.assign(film.current!.style, { width: `${width}px`, height: `${height}px`, scale: String(scale) });
      player.link()?.send('set-display-scale', { scale: scale * devicePixelRatio });
    };
    const observer = new ResizeObserver(fit);
    observer.observe(box.current!);
    // The box's observer doesn't see a change of the film's own size, so the store has to trigger
    // that fit.
    const stop = player.store.subscribe((now, before) => {
      if (now.size !== before.size || now.at !== before.at) fit();
    });
    return () => {
      observer.disconnect();
      stop();
    };
  }, [player]);

  return (
    <div ref={box} className={`relative size-full overflow-hidden ${className}`}>
      <div ref={film} className="absolute top-1/2 left-1/2 -translate-x-1/2 -translate-y-1/2" />
    </div>
  );
}
