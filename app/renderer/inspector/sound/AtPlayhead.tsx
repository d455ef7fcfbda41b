import { useCallback, useSyncExternalStore, type ReactNode } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';

interface AtPlayheadProps {
  start: number;
  valueAt: (time: number) => number;
  children: (value: number) => ReactNode;
}

/** What a lane says now; its rows alone are drawn anew with the playhead. */
export function AtPlayhead({ start, valueAt, children }: AtPlayheadProps) {
  const { playhead } = useFilm().player;
  const time = useSyncExternalStore(
    useCallback((tell) => playhead.follow(tell), [playhead]),
    () => playhead.time(),
  );
  return children(Number(valueAt(Math.max(0, time - start)).toPrecision(3)));
}
