import type { LayerMotion } from '@vantora/studio-contracts/preview/requests.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';

/** Where the chosen thing is at this moment, with all that an animation makes of it. */
export interface Motion {
  /** On the clock of its own composition. */
  time: number;
  /** By the script's names. What nothing changes is missing. */
  values: Readonly<Record<string, number>>;
  /** Pixels of the film. */
  box: Box;
  /** Pixels of its own, before it is scaled or turned. */
  size: Size;
}

/** Also what was set once, and no tween moves. */
const SET_HERE = ['scale', 'rotationX', 'rotationY', 'z', 'transformPerspective'];

export function useMotion(): Motion | null {
  const { player, picture } = useFilm();
  const { handle } = useChosen().selection;
  const [motion, setMotion] = useState<Motion | null>(null);
  useEffect(() => {
    let late = false;
    const read = async () => {
      const link = player.link();
      if (!link) return;
      const [live, set, places] = await Promise.all([
        link.requestNewest('inspected motion', 'layer-motion', handle) as Promise<LayerMotion | null>,
        link.requestNewest('inspected values', 'live-values', handle, SET_HERE),
        link.requestNewest('inspected place', 'probe', [handle]),
      ]);
      const box = places?.elements[0]?.rect;
      if (!late && live && box)
        setMotion({ time: live.time, values: { ...set, ...live.values }, box, size: live.size });
    };
    void read();
    const stops = [picture.onShown(() => void read()), player.on('seeked', () => void read())];
    return () => {
      late = true;
      stops.forEach((stop) => stop());
    };
  }, [player, picture, handle]);
  return motion;
}
