import { useEffect, useRef } from 'react';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';

/** Seconds that it may run ahead or behind before it is put right: each time it is, it stands for a moment. */
const DRIFT = 0.15;

/** The video that the film follows, at the same moment as the film. Never heard: the film is. */
export function OriginalVideo({ src, className }: { src: string; className: string }) {
  const { player } = useFilm();
  const element = useRef<HTMLVideoElement>(null);
  const { video } = usePlayableVideo(src);
  const sceneStart = useFilmState(({ scene }) => scene?.start ?? 0);
  useEffect(() => {
    let [last, isBackwards] = [0, false];
    const place = (own: number) => {
      if (own !== last) isBackwards = own < last;
      last = own;
      const time = sceneStart + own;
      const shown = element.current;
      if (!shown || shown.readyState === 0) return;
      const { playing, rate, waiting } = player.store.getState();
      const isOver = time >= shown.duration;
      const runs = playing && !waiting && !isOver && !isBackwards;
      const wanted = isOver ? shown.duration : time;
      if (Math.abs(shown.currentTime - wanted) > (runs ? DRIFT : 0.01) && !shown.seeking) shown.currentTime = wanted;
      shown.playbackRate = rate;
      // A browser may refuse to play what is out of sight.
      if (runs && shown.paused && !shown.ended) shown.play().catch(() => undefined);
      else if (!runs && !shown.paused) shown.pause();
    };
    const now = () => place(player.playhead.time());
    const stops = [player.playhead.follow(place), player.store.subscribe(now)];
    const shown = element.current;
    shown?.addEventListener('loadedmetadata', now);
    shown?.addEventListener('seeked', now);
    return () => {
      stops.forEach((stop) => stop());
      shown?.removeEventListener('loadedmetadata', now);
      shown?.removeEventListener('seeked', now);
    };
  }, [player, sceneStart]);
  return <video ref={element} {...video} muted playsInline data-reference-video className={className} />;
}
