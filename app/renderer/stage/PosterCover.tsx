import { useState } from 'react';
import { posterAddress } from '../frame/project/ProjectPicture.tsx';
import { useProject } from '../frame/project/projectSession.ts';
import { usePlayer } from '../studio/FilmContext.ts';

/** The picture that the person pressed on Home stays until the film has its own. */
export function PosterCover() {
  const project = useProject();
  const isOpening = usePlayer(({ at, failures }) => at !== 'painted' && failures.length === 0);
  const [isOver, setOver] = useState(false);
  if (!isOpening && !isOver) setOver(true);
  const src = project && posterAddress(project);
  if (!src || isOver) return null;
  return (
    <img
      src={src}
      alt=""
      aria-hidden
      data-open-cover
      onError={() => setOver(true)}
      className="pointer-events-none absolute inset-0 size-full rounded-[2px] bg-stage object-contain brightness-75"
    />
  );
}
