import { Loader } from '@vantora/kit/marks/Loader.tsx';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { Player } from '../player.ts';

/** Says that the film is on its way, or stands still for its files. */
export function LoadingSign({ player }: { player: Player }) {
  const opening = useAfter(
    useStore(player.store, ({ at }) => at === 'loading'),
    150,
  );
  const buffering = useAfter(
    useStore(player.store, ({ playing, waiting }) => playing && waiting),
    500,
  );
  if (!opening && !buffering) return null;
  return (
    <div className="pointer-events-none absolute inset-0 z-2 grid place-content-center">
      <Loader title={opening ? 'Opening the film' : 'Buffering'} />
    </div>
  );
}

/** Whether something has lasted for that long. A short wait shows nothing: a sign that comes and goes is only restless. */
function useAfter(lasts: boolean, milliseconds: number): boolean {
  const [long, setLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLong(lasts), lasts ? milliseconds : 0);
    return () => clearTimeout(timer);
  }, [lasts, milliseconds]);
  return lasts && long;
}
