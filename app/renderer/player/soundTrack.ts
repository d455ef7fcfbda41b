import { createDriftCorrection } from '@vantora/core/runtime/drift.ts';
import type { Player } from './player.ts';

/** Plays a sound file under a film, from the film's beginning and in step with it. It outlasts the film's loads. */
export function playSoundTrack({ store, playhead }: Pick<Player, 'store' | 'playhead'>, src: string): () => void {
  const sound = Object.assign(new Audio(src), { preload: 'auto' });
  const drift = createDriftCorrection();
  let hasFailed = false;
  /** A film that is loaded anew behind the shown one does not interrupt it. */
  let isShown = false;

  function follow() {
    const { at, playing, waiting, muted, volume, rate } = store.getState();
    if (at !== 'ready') isShown = at === 'painted';
    const time = playhead.time();
    sound.muted = muted;
    sound.volume = volume;
    if (!isShown || !playing || waiting || time >= sound.duration) return sound.pause();
    if (sound.paused) {
      sound.currentTime = time;
      sound.playbackRate = rate;
      sound.play().catch((failure: unknown) => {
        if (!hasFailed && (failure as Error).name !== 'AbortError') console.warn('[vantora-player] sound', failure);
        hasFailed = true;
      });
    } else if (!sound.seeking) {
      const answer = drift.correct(time - sound.currentTime, rate, true);
      if (answer.seek) sound.currentTime = time;
      if (sound.playbackRate !== answer.rate) sound.playbackRate = answer.rate;
    }
  }

  const stops = [store.subscribe(follow), playhead.follow(follow)];
  return () => {
    for (const stop of stops) stop();
    sound.pause();
    sound.removeAttribute('src');
    sound.load();
  };
}
