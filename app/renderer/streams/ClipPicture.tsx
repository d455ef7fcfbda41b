import type { Folder } from '@vantora/studio-contracts/units.ts';
import { posterAddress } from '../frame/project/ProjectPicture.tsx';
import { useRecentProjects } from '../frame/project/recentProjects.ts';

/** The picture of a clip's project; a still shape until there is one. */
export function ClipPicture({ className, path }: { path: Folder; className: string }) {
  const project = useRecentProjects().projects.find((one) => one.path === path);
  const picture = project && posterAddress(project);
  return (
    <span className={`block flex-none overflow-hidden bg-sunk ${className}`}>
      {picture && <img src={picture} alt="" className="size-full object-cover" />}
    </span>
  );
}
