/*
 * Tells whether the controls over a full-screen film may be hidden. Each waking event makes them
 * show and starts the wait anew; while the film stands still no wait is started.
 */
import { useEffect, useState, type RefObject } from 'react';
import { usePlayer } from '../studio/FilmContext.ts';

/** Milliseconds. */
const REST = 2_500;

/** In full screen the controls leave the playing film alone, until a hand or a key moves. */
export function useRestingControls(stage: RefObject<HTMLElement | null>): boolean {
  const playing = usePlayer((player) => player.playing);
  const [resting, setResting] = useState(false);
  useEffect(() => {
    const room = stage.current!;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wake = () => {
      setResting(false);
      clearTimeout(timer);
      if (!playing) return;
      timer = setTimeout(() => {
        // An open comment box, visible keyboard focus or an open popup keeps the controls. Nothing
        // is scheduled again then: the next waking event starts a new wait.
        const isBusy = room.querySelector('[data-comment-box], :focus-visible, [data-popup-open]');
        if (document.fullscreenElement === room && !isBusy) setResting(true);
      }, REST);
    };
    const waking = ['pointermove', 'pointerdown', 'keydown', 'focusin'] as const;
    for (const type of waking) room.addEventListener(type, wake);
    document.addEventListener('fullscreenchange', wake);
    // The first wake shares the variable of the later waits, so the cleanup cancels whichever is
    // pending.
    timer = setTimeout(wake);
    return () => {
      clearTimeout(timer);
      for (const type of waking) room.removeEventListener(type, wake);
      document.removeEventListener('fullscreenchange', wake);
    };
  }, [playing, stage]);
  // After a pause the state stays true until wake has run; playing hides that gap.
  return resting && playing;
}
