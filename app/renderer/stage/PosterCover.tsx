import { useEffect, useState } from 'react';
import { posterAddress } from '../frame/project/ProjectPicture.tsx';
import { useProject } from '../frame/project/projectSession.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { mediaAssets } from '../studio/media/mediaAssets.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** The picture that the person pressed on Home stays until the film has its own. A film that had none is given one. */
export function PosterCover() {
  const { id } = useFilm();
  const project = useProject();
  const isPainted = usePlayer(({ at }) => at === 'painted');
  const hasFailed = usePlayer(({ failures }) => failures.length > 0);
  const [src, setSrc] = useState(() => (project ? posterAddress(project) : undefined));
  const [wasPainted, setWasPainted] = useState(false);
  if (isPainted && !wasPainted) setWasPainted(true);

  const hasClips = useStudio(({ elements }) => elements.length > 0);
  const isWanted = !src && wasPainted && hasClips;
  useEffect(() => (isWanted ? askForPoster(id) : undefined), [isWanted, id]);

  if (!src || wasPainted || hasFailed) return null;
  return (
    <img
      src={src}
      alt=""
      aria-hidden
      data-open-cover
      onError={() => setSrc(undefined)}
      className="pointer-events-none absolute inset-0 size-full rounded-[2px] bg-stage object-contain brightness-75"
    />
  );
}

/** The app makes a poster that is asked for and missing. The loader keeps that from the time in which the film plays. */
function askForPoster(projectId: string): () => void {
  const address = `/posters/${encodeURIComponent(projectId)}?make`;
  const request = {
    key: `poster-render ${address}`,
    projectId,
    sessionEpoch: 0,
    kind: 'composition',
    priority: 'overscan',
    discardWhenReleased: true,
    load: async (signal: AbortSignal) => ({ value: (await fetch(address, { method: 'HEAD', signal })).ok, weight: 0 }),
  } as const;
  const { release } = mediaAssets.acquire(request, () => {
    const { status } = mediaAssets.getSnapshot(request);
    if (status === 'ready' || status === 'error') release();
  });
  return release;
}
