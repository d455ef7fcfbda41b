import { useEffect, useState } from 'react';
import { useStepping } from './useStepping.ts';

/** An owner that has not taken a value over by then has refused it. Milliseconds. */
const TAKEN = 1_000;

interface Held {
  now: number;
  /** It was let go: what the owner had given then. */
  left?: { given: number | null };
}

/** A number in the hand. Once let go it stays as the hand has left it until the owner gives another one. */
export function useHeldValue(value: number | null, onCommit: (value: number) => void) {
  const [held, setHeld] = useState<Held>();
  const stepping = useStepping();
  // From then on the owner's word counts, also when it goes back to what it gave before.
  if (held?.left && held.left.given !== value) setHeld(undefined);

  useEffect(() => {
    if (!held?.left) return;
    const timer = setTimeout(() => setHeld(undefined), TAKEN);
    return () => clearTimeout(timer);
  }, [held]);

  function leave(now: number) {
    setHeld({ now, left: { given: value } });
    onCommit(now);
  }

  return {
    shown: held ? held.now : value,
    inHand: held !== undefined && !held.left,
    move: (now: number) => setHeld({ now }),
    leave,
    drop: () => setHeld(undefined),
    step(now: number) {
      setHeld({ now });
      stepping.step(() => leave(now));
    },
    settle: stepping.settle,
  };
}
