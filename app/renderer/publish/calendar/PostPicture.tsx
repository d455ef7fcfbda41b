/*
 * Shows a post as the poster of its project, found by path among the recent projects. A letter
 * stands in when no project matches, there is no address or the image fails to load. Kind and view
 * only fade or grey the image and leave the letter as it is.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { platformWords } from '../platforms.data.ts';
import type { PublishPost } from './posts.ts';

/** The film as Home shows it; without a picture, the first letter of its title. */
export function PostPicture({
  className,
  post,
  plain = false,
}: {
  post: PublishPost;
  className: string;
  /**
   * Leaves out the platform's icon, as the small rows do.
   */
  plain?: boolean;
}) {
  const recents = useRecentProjects();
  const project = recents.projects.find(({ path }) => path === post.projectPath);
  const address = project && posterAddress(project);
  // Keeps the address that failed instead of a flag, so a different poster for the same post gets
  // a fresh try.
  const [failed, setFailed] = useState<string>();
  return (
    <span className={`relative grid place-items-center overflow-hidden rounded-[7px] bg-chosen ${className}`}>
      {address && failed !== address ? (
        <img
          src={address}
          alt=""
          onError={() => setFailed(address)}
          className={`absolute inset-0 size-full object-cover ${post.kind === 'scheduled' ? 'opacity-40' : ''} ${post.view ? 'opacity-60 grayscale' : ''}`}
        />
      ) : (
        <span aria-hidden className="cut-wide text-title text-ink-3">
          {post.title.slice(0, 1).toUpperCase()}
        </span>
      )}
      {!plain && (
        <span className="absolute bottom-1 left-1 grid size-5 place-items-center rounded-control bg-[rgb(20_17_14/0.72)] text-white">
          <Icon name={platformWords[post.platform].icon} size={13} />
        </span>
      )}
    </span>
  );
}
