import type { Folder } from '@vantora/studio-contracts/units.ts';
import { makeProject } from '../../composer/newProject/makeProject.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { startPodcast } from './startPodcast.ts';

const nameOf = (folder: Folder): string => folder.split(/[\\/]/).findLast(Boolean) ?? 'Podcast';

/** A project of its own for a recording, which opens at once; its cameras are lined up there. */
export async function startInNewProject(folder: Folder, footage?: readonly string[]): Promise<void> {
  const { project } = await makeProject(nameOf(folder), undefined, async () => undefined);
  setProject(project, 'other');
  void refreshProjects();
  // What goes wrong from here on stands in the new project's column.
  void startPodcast(project.path, folder, { footage }).catch(() => undefined);
}
