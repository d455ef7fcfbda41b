import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useEffectEvent, useRef } from 'react';
import { reducedMotion } from '../frame/motionPreference.ts';
import { createCatalogPlayer, poseAtRest } from './catalogPlayer.ts';

export type PieceStatus = 'loading' | 'ready' | 'error';

interface CatalogPieceProps {
  name: string;
  /** Told once what has become of it. */
  onSettled: (status: Exclude<PieceStatus, 'loading'>) => void;
  onTime?: (time: Seconds, duration: Seconds) => void;
  /** It plays even where the person wants little motion: they have asked for this one. */
  playsAlways?: boolean;
}

/** An item of the catalogue, playing round and round without sound. */
export function CatalogPiece({ name, onSettled, onTime, playsAlways = false }: CatalogPieceProps) {
  const box = useRef<HTMLDivElement>(null);
  const settle = useEffectEvent(onSettled);
  const tellTime = useEffectEvent((time: Seconds, duration: Seconds) => onTime?.(time, duration));
  useEffect(() => {
    const life = new AbortController();
    const once = { once: true, signal: life.signal };
    // The item is put together first; a sealed frame would not tell that its page is missing.
    const isThere = desktop.catalog.preview(name).then(() => !life.signal.aborted);
    const player = createCatalogPlayer(name, isThere);
    player.setAttribute('assets-loading-ui', 'none');
    player.toggleAttribute('loop', true);
    player.className = 'pointer-events-none absolute inset-0 size-full';
    player.addEventListener(
      'painted',
      () => {
        if (playsAlways || !reducedMotion()) player.play();
        else poseAtRest(player);
        settle('ready');
      },
      once,
    );
    player.addEventListener('error', () => settle('error'), once);
    const deaf = player.player.playhead.follow((time) => tellTime(time, player.duration));
    box.current!.append(player);
    return () => {
      life.abort();
      deaf();
      player.remove();
    };
  }, [name, playsAlways]);
  return <div ref={box} data-catalog-live className="absolute inset-0" />;
}
