/*
 * Tells whether the controls may hide: true once the film has played for 2.5 seconds without a
 * sign of use in the room. Each waking event shows them and starts the wait anew, and a change of
 * `playing` sets the effect up again.
 */
import { useEffect, useState, type RefObject } from 'react';
import { useStore } from 'zustand';
import type { Player } from '../player.ts';

/** Milliseconds. */
const REST = 2_500;
const HOLDS = '[data-comment-box], [data-bar-thread], :focus-visible, [data-popup-open], :active';

/** Controls leave the playing film alone until a hand or a key moves in its room, unless something there is in use. */
export function useRestingControls(player: Player, room: RefObject<HTMLElement | null>): boolean {
  const playing = useStore(player.store, (state) => state.playing);
  const [resting, setResting] = useState(false);
  useEffect(() => {
    const element = room.current!;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wake = () => {
      setResting(false);
      clearTimeout(timer);
      // Something in use when the time is up brings another full wait, since letting go of it need
      // not send an event heard here.
      if (playing) timer = setTimeout(() => (element.querySelector(HOLDS) ? wake() : setResting(true)), REST);
    };
    const waking = ['pointermove', 'pointerdown', 'keydown', 'focusin', 'focusout'] as const;
    for (const type of waking) element.addEventListener(type, wake);
    // Kept in `timer` too, so the cleanup also cancels a first wake that has not run.
    timer = setTimeout(wake);
    return () => {
      clearTimeout(timer);
      for (const type of waking) element.removeEventListener(type, wake);
    };
  }, [playing, room]);
  // A pause shows the controls in the same render, before the delayed wake has reset `resting`.
  return resting && playing;
}
