import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';

type Poster = Pick<RecentProject, 'posterPath' | 'posterMtime' | 'sharedThumbnail'>;

/**
 * Nothing without a poster; the picture of a project's review page stands in for one. The time keeps a new poster from
 * coming out of the browser's store of old ones.
 */
export function posterAddress({ posterPath, posterMtime, sharedThumbnail }: Poster): string | undefined {
  if (!posterPath && sharedThumbnail) return `/posters/reviews/${sharedThumbnail.key}`;
  return posterPath && (posterMtime ? `${posterPath}?v=${posterMtime}` : posterPath);
}

/** The small picture of a project in rows and lists. */
export function ProjectPicture({ project }: { project: Poster }) {
  const address = posterAddress(project);
  const [failed, setFailed] = useState<string>();
  if (!address || failed === address) return <span className="h-6 w-10 flex-none rounded-[3.5px] bg-sunk" />;
  return (
    <img
      src={address}
      alt=""
      loading="lazy"
      decoding="async"
      onError={() => setFailed(address)}
      className="h-6 w-10 flex-none rounded-[3.5px] bg-sunk object-cover"
    />
  );
}
