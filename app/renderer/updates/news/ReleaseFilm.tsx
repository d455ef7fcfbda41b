import { useRef } from 'react';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { useFullscreen } from '../../player/controls/useFullscreen.ts';
import '../../player/playerElement.ts';
import type { PlayerElement } from '../../player/playerElement.ts';
import { useUpdates } from '../updateStore.ts';

/** Seconds before its end at which it rests: the last moment is black. */
const TAIL = 0.6;
/** Its title stands by then. */
const STILL = 1.3;

/** A film of the app about itself. It plays once, and again while the pointer is on it; `waits`: not before a press. */
export function ReleaseFilm({ src, waits = false }: { src: string; waits?: boolean }) {
  const player = useRef<PlayerElement>(null);
  const [, toggleFull] = useFullscreen(player);
  // It would be cut off at once.
  const isLeaving = useUpdates(({ status }) => status.state === 'installing' && status.phase === 'quitting');

  function start(element: HTMLElement | null) {
    const film = (player.current = element as PlayerElement | null);
    if (!film) return;
    const rest = () => film.seek(Math.max(0, film.duration - TAIL));
    const showTitle = () => film.seek(STILL);
    film.addEventListener('ended', rest);
    if (waits || reducedMotion()) film.addEventListener('ready', showTitle, { once: true });
    else film.play();
    return () => {
      film.removeEventListener('ended', rest);
      film.removeEventListener('ready', showTitle);
    };
  }
  function playAgain() {
    const film = player.current;
    if (!film) return;
    film.loop = true;
    const isOver = film.paused && film.currentTime >= film.duration - TAIL - 0.1;
    if (isOver && film.duration > 0) film.play();
  }
  return (
    <div
      data-whats-new-film
      onPointerEnter={playAgain}
      onPointerLeave={() => player.current && (player.current.loop = false)}
      onDoubleClick={({ target }) => (target as Element).closest('button') || toggleFull()}
      className="aspect-video overflow-hidden rounded-[12px] bg-stage"
    >
      {!isLeaving && (
        <vantora-player key={src} ref={start} src={src} muted controls audio-locked className="size-full" />
      )}
    </div>
  );
}

export const filmOf = (build: string): string => `/whats-new/film?build=${encodeURIComponent(build)}`;
