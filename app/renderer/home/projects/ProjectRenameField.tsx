import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { ProjectNameBox } from '../../frame/project/ProjectNameBox.tsx';
import { useRenaming, type ListedAs } from './projectActions.ts';

const marks: Record<ListedAs, string> = { row: 'data-session-row', tile: 'data-session-tile' };

export function ProjectRenameField({ as = 'row', project }: { project: RecentProject; as?: ListedAs }) {
  return (
    <ProjectNameBox
      label={`Name of ${project.name}`}
      project={project}
      onDone={(path, byKey) => {
        useRenaming.setState({ path: null });
        if (byKey) focusListed(as, path ?? project.path);
      }}
    />
  );
}

function focusListed(as: ListedAs, path: Folder) {
  requestAnimationFrame(() => document.querySelector<HTMLElement>(`[${marks[as]}="${CSS.escape(path)}"]`)?.focus());
}
