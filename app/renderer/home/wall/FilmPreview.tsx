/*
 * Plays a project's film silently or aloud over its poster, as the hovered tile's state says. The
 * player is mounted once the film has an address; it stays transparent until its `painted` event,
 * so the poster remains visible while the film loads. The layer is `inert`, which leaves clicks
 * and focus to the card beneath.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useRef, useState } from 'react';
import '../../player/playerElement.ts';
import type { PlayerElement } from '../../player/playerElement.ts';
import { useFilmAddress } from '../../studio/frameToken.ts';
import { useHoveredTile } from './hoveredTile.ts';

/** The film itself, over its poster. It shows with its first whole picture, marked `data-painted`. */
export function FilmPreview({ project }: { project: Pick<RecentProject, 'id'> }) {
  const { src } = useFilmAddress(project.id);
  const [isPainted, setPainted] = useState(false);
  const player = useRef<PlayerElement>(null);
  const muted = useHoveredTile((hovered) => hovered.muted);
  // Runs again with `src`, since without an address there is no player to start. The listener is
  // added before `play`, so that the first picture cannot be missed.
  useEffect(() => {
    const element = player.current;
    if (!element) return;
    const showPicture = () => setPainted(true);
    element.addEventListener('painted', showPicture);
    element.play();
    return () => element.removeEventListener('painted', showPicture);
  }, [src]);
  return (
    <span
      inert
      data-painted={isPainted || undefined}
      className="absolute inset-0 opacity-0 transition-opacity duration-100 data-painted:opacity-100"
    >
      {src && (
        <vantora-player
          ref={(element: HTMLElement | null) => void (player.current = element as PlayerElement | null)}
          src={src}
          muted={muted}
          loop
          assets-loading-ui="none"
          className="size-full"
        />
      )}
    </span>
  );
}
