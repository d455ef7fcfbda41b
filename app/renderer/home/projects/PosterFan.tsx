/*
 * Draws up to three posters as a small stack, or a folder icon when no project has one. They are
 * drawn in reverse, so that the first project's poster is painted last and lies on top.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { classNames } from '@vantora/kit/classNames.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';

/**
 * Read from the end, so the top poster lies straight: two posters use places 1 and 2, a single one
 * only place 2.
 */
const leaning = ['-rotate-8 -translate-x-[5px]', 'rotate-8 translate-x-[5px]', ''];

/** The first pictures of a folder's projects, as wide as one picture of a row; a plain folder while there are none. */
export function PosterFan({ projects }: { projects: readonly RecentProject[] }) {
  // Projects without a poster drop out before the cut to three, so later ones can fill in.
  const posters = projects.flatMap((project) => posterAddress(project) ?? []).slice(0, 3);
  if (posters.length === 0) return <Icon name="folder" />;
  return (
    <span aria-hidden className="relative block h-6 w-10">
      {posters.toReversed().map((poster, place) => (
        <span
          key={place}
          className={classNames(
            'absolute inset-x-[7px] inset-y-1 overflow-hidden rounded-[3px] bg-sunk outline-1 outline-side',
            leaning[place + 3 - posters.length],
          )}
        >
          <img src={poster} alt="" loading="lazy" decoding="async" className="size-full object-cover" />
        </span>
      ))}
    </span>
  );
}
