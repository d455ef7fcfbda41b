/*
 * Lets the person type a new name for a project in its row or tile. Being done clears the shared
 * `useRenaming` state; after a finish by key the focus goes back to the listed project.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { ProjectNameBox } from '../../frame/project/ProjectNameBox.tsx';
import { focusListed } from './listedFocus.ts';
import { useRenaming, type ListedAs } from './projectActions.ts';

export function ProjectRenameField({ as = 'row', project }: { project: RecentProject; as?: ListedAs }) {
  return (
    <ProjectNameBox
      label={`Name of ${project.name}`}
      project={project}
      onDone={(path, byKey) => {
        useRenaming.setState({ path: null });
        // The box may answer no path; the project's old one then finds the row.
        if (byKey) focusListed(as, path ?? project.path);
      }}
    />
  );
}
