import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { NameBox } from '../../frame/NameBox.tsx';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { renameFrom } from '../../frame/project/renames.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { useRenaming, type ListedAs } from './projectActions.ts';

const marks: Record<ListedAs, string> = { row: 'data-session-row', tile: 'data-session-tile' };

/** Stands in the place of a project's name. */
export function ProjectRenameField({ as = 'row', project }: { project: RecentProject; as?: ListedAs }) {
  const { pathKeyed } = useAppParts();

  async function rename(typed: string) {
    const name = typed.trim();
    if (!name || name === project.name) return project;
    let renamed = project;
    await renameFrom(
      project.path,
      async () => (renamed = await desktop.projects.rename(project.path, name)),
      pathKeyed,
    );
    await refreshProjects();
    return renamed;
  }

  return (
    <NameBox
      label={`Name of ${project.name}`}
      name={project.name}
      save={rename}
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
