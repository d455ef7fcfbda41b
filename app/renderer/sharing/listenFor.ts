/**
 * The first of many events that `fits`, heard from now on. `come` settles also when the signal ends, as the event may
 * then never come.
 */
export function listenFor<Told>(
  listen: (hear: (told: Told) => void) => () => void,
  signal: AbortSignal,
  fits: (told: Told) => boolean,
): { come: Promise<void>; stop: () => void } {
  let settle: () => void;
  const come = new Promise<void>((done) => (settle = done));
  const deaf = listen((told) => fits(told) && settle());
  const end = () => settle();
  signal.addEventListener('abort', end);
  return {
    come,
    stop() {
      deaf();
      signal.removeEventListener('abort', end);
    },
  };
}
