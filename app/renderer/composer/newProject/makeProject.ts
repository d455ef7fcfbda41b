import type { NewProject } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { neighbour } from '../neighbours.ts';

/**
 * Makes a project in the brand that is chosen on Home, or in the kit of that id, and has it filled. What fails on the way
 * leaves no project behind.
 */
export async function makeProject<Filled>(
  name: string,
  kit: string | undefined,
  fill: (project: RecentProject) => Promise<Filled>,
  details: Pick<NewProject, 'inspirations'> = {},
): Promise<{ project: RecentProject; filled: Filled }> {
  const { path } = await desktop.projects.create(name, details);
  try {
    const project = await desktop.projects.open(path);
    await neighbour('brandKits')?.apply(path, kit);
    return { project, filled: await fill(project) };
  } catch (failure) {
    // A browser tab has no trash: there the folder stays, off the list.
    await ('trash' in desktop.projects ? desktop.projects.trash([path]) : takeOffList(path)).catch(console.warn);
    void refreshProjects();
    throw failure;
  }
}

const takeOffList = (path: Folder) => desktop.projects.remove(path);
