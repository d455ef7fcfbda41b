import { useEffect } from 'react';
import { usePictureEdit } from '../pictures/pictureEdit.ts';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/**
 * What was picked on the picture is let go once the film has gone on to where it is not. A clip that was chosen on the
 * timeline is seen there all the same, and stays chosen.
 */
export function useLettingGo(): void {
  const { player } = useFilm();
  useEffect(() => {
    let pending = 0;
    let last = player.playhead.time();
    const look = () => {
      pending = 0;
      const { elements, isPicked, selectOnStage, stageClip, stageOthers } = useStudio.getState();
      if (!isPicked || stageOthers.length > 0 || usePictureEdit.getState().open) return;
      const clip = elements.find((element) => keyOf(element) === stageClip);
      if (!clip) return;
      const [time, end] = [player.playhead.time(), clip.start + clip.duration];
      // At the moment of a cut the next one is seen; the film's last moment still shows its last things.
      const isOver = time >= end && end < player.store.getState().duration;
      if (time < clip.start || isOver) selectOnStage(null, null);
    };
    const stop = player.playhead.follow((time) => {
      if (time === last) return;
      last = time;
      // What moves the film may be moving the clip along with it.
      pending ||= requestAnimationFrame(() => (pending = requestAnimationFrame(look)));
    });
    return () => {
      stop();
      cancelAnimationFrame(pending);
    };
  }, [player]);
}
