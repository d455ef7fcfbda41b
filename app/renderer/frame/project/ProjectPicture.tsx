import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState } from 'react';

type Poster = Pick<RecentProject, 'posterPath' | 'posterMtime'>;

/** Nothing without a poster. The time keeps a new poster from coming out of the browser's store of old ones. */
export function posterAddress({ posterPath, posterMtime }: Poster): string | undefined {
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
