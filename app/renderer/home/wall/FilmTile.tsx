import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';

interface FilmTileProps {
  name: string;
  picture: string | undefined;
  durationSeconds: Seconds | undefined;
  onClick: () => void;
}

export function FilmTile({ durationSeconds, name, onClick, picture }: FilmTileProps) {
  const duration = clockDuration(durationSeconds);
  const [failed, setFailed] = useState<string>();
  return (
    <button type="button" className="group block w-full rounded-panel text-left" onClick={onClick}>
      <span className="relative block aspect-video overflow-hidden rounded-panel bg-sunk transition-[filter] group-hover:brightness-105">
        {picture && failed !== picture ? (
          <img
            src={picture}
            alt=""
            loading="lazy"
            decoding="async"
            onError={() => setFailed(picture)}
            className="size-full object-cover"
          />
        ) : (
          <span className="grid size-full place-items-center text-tool text-ink-3">No picture yet</span>
        )}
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
