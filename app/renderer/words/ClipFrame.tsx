/*
 * Draws a small frame for a clip: a thumbnail of the file at the given second, or a wave sign if
 * it has no picture or the picture failed to load.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useFilm } from '../studio/FilmContext.ts';

interface ClipFrameProps {
  src: ProjectPath;
  isPicture: boolean;
  /** Second of the file. */
  at?: Seconds;
}

/** A picture of a recording, or the sign of a sound. */
export function ClipFrame({ src, isPicture, at = 0 }: ClipFrameProps) {
  const { id } = useFilm();
  const [failed, setFailed] = useState(false);
  // Built for a sound too, but nothing is requested until the image element uses it.
  const address = projectAddress(id, 'thumbnail', src, { t: at, w: 64, h: 64 });
  return (
    <span className="grid h-5 w-8 flex-none place-items-center overflow-hidden rounded-clip bg-sunk text-ink-3">
      {isPicture && !failed ? (
        <img alt="" src={address} className="size-full object-cover" onError={() => setFailed(true)} />
      ) : (
        <Icon name="wave" size={12} />
      )}
    </span>
  );
}
