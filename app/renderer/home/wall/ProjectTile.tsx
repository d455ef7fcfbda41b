/*
 * Shows a project as a simple film tile that opens it. It only maps the project to what `FilmTile`
 * takes, without the actions, ticks or preview of `ProjectCard`.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { posterAddress } from '../../frame/project/ProjectPicture.tsx';
import { FilmTile } from './FilmTile.tsx';

export function ProjectTile({ project }: { project: RecentProject }) {
  const { durationSeconds, name, path } = project;
  return (
    <FilmTile
      name={name}
      picture={posterAddress(project)}
      durationSeconds={durationSeconds}
      onClick={() => void navigateTo({ kind: 'project', path })}
    />
  );
}
