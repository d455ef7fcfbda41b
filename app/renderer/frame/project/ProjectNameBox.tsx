import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { NameBox } from '../NameBox.tsx';
import { useAppParts } from '../screens/AppPartsContext.ts';
import { refreshProjects } from './recentProjects.ts';
import { renameFrom } from './renames.ts';

interface ProjectNameBoxProps {
  label: string;
  project: RecentProject;
  /** Null: the person gave up. The folder may have followed the name. */
  onDone: (path: Folder | null, byKey: boolean) => void;
}

/** Stands in the place of a project's name while it is changed. */
export function ProjectNameBox({ label, onDone, project }: ProjectNameBoxProps) {
  const { pathKeyed } = useAppParts();

  async function rename(typed: string) {
    const name = typed.trim();
    if (!name || name === project.name) return project;
    const renamed = await renameFrom(project.path, () => desktop.projects.rename(project.path, name), pathKeyed);
    await refreshProjects();
    return renamed;
  }

  return <NameBox label={label} name={project.name} save={rename} onDone={onDone} />;
}
