/*
 * Draws a plain film tile: picture, length and name in one button. It knows nothing of projects,
 * so it serves both a person's projects and the films that ship with the app; the caller decides
 * what a press does.
 */
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { TilePicture } from './TilePicture.tsx';

interface FilmTileProps {
  name: string;
  picture: string | undefined;
  durationSeconds: Seconds | undefined;
  onClick: () => void;
}

export function FilmTile({ durationSeconds, name, onClick, picture }: FilmTileProps) {
  const duration = clockDuration(durationSeconds);
  // Keeps the address that failed, not a mere yes or no. If `a.jpg` fails it is withheld, but when
  // `picture` becomes `b.jpg` the two differ and the new one is tried.
  const [failed, setFailed] = useState<string>();
  return (
    <button type="button" className="group block w-full rounded-panel text-left" onClick={onClick}>
      <span className="relative block aspect-video overflow-hidden rounded-panel bg-sunk transition-[filter] group-hover:brightness-105">
        <TilePicture picture={picture === failed ? undefined : picture} onError={() => setFailed(picture)} />
        {duration && (
          <span className="figures absolute right-1.5 bottom-1.5 rounded-[5px] bg-scrim-film px-1.5 text-micro leading-[18px] font-strong text-film">
            {duration}
          </span>
        )}
      </span>
      <span className="mx-0.5 mt-1.5 block truncate text-tool text-ink-2 group-hover:text-ink">{name}</span>
    </button>
  );
}
