import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { lazy, Suspense, useEffect, useState } from 'react';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';
import { useHoveredTile } from './hoveredTile.ts';
import { TilePicture } from './TilePicture.tsx';

/** Home does without the player until a pointer rests on a film. */
const FilmPreview = lazy(async () => ({ default: (await import('./FilmPreview.tsx')).FilmPreview }));

const flipMs = 350;

/** A project's poster. Under the pointer it leafs through the film's stills, then the film itself runs. */
export function TileCover({ project, tile }: { project: RecentProject; tile: string }) {
  const leafs = useHoveredTile((hovered) => hovered.tile === tile && hovered.leafs);
  const plays = useHoveredTile((hovered) => hovered.tile === tile && hovered.plays);
  const poster = posterAddress(project);
  const still = useFlipbook(leafs ? (project.hoverFrames ?? 0) : 0);
  const [failed, setFailed] = useState<string>();
  const frame = still > 0 ? posterAddress({ ...project, posterPath: `${project.posterPath}/hover/${still}` }) : poster;
  const picture = frame === failed ? poster : frame;
  const hasFilm = !project.folderGone && !project.folderSilent && !project.previewPaused;
  return (
    <span className="group/cover @container absolute inset-0 overflow-hidden rounded-[inherit] bg-sunk">
      <TilePicture
        picture={picture === failed ? undefined : picture}
        onError={() => setFailed(picture)}
        className="transition-opacity duration-100 group-has-data-painted/cover:opacity-0"
      />
      {plays && hasFilm && (
        <Suspense>
          <FilmPreview project={project} />
        </Suspense>
      )}
    </span>
  );
}

/** The number of the still that is shown: 1 to `count` and round again; 0 for none. */
function useFlipbook(count: number): number {
  const [step, setStep] = useState(0);
  useEffect(() => {
    if (count === 0) return;
    const timer = setInterval(() => setStep((now) => now + 1), flipMs);
    return () => {
      clearInterval(timer);
      setStep(0);
    };
  }, [count]);
  return count && (step % count) + 1;
}
