import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { copyFile } from '../../composer/draft/attachFiles.ts';
import { heldFile } from '../../composer/draft/fileCopies.ts';
import { makeProject } from '../../composer/newProject/makeProject.ts';
import { flagOn } from '../../frame/flags.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { startPodcast } from './startPodcast.ts';

/** One recording of the person's own becomes a cut, in a project of its own. Answers whether that has begun. */
export async function startFootage(video: ReferenceOf<'file'>): Promise<boolean> {
  const file = video.copy === undefined ? undefined : heldFile(video.copy);
  if (!file || !flagOn('desktop-edit-footage')) return false;
  const name = file.name.replace(/\.[^.]+$/, '') || 'My footage';
  const { filled, project } = await makeProject(name, undefined, (made) => copyFile(made, file));
  const end = filled.lastIndexOf('/');
  setProject(project, 'other');
  void refreshProjects();
  // What goes wrong from here on stands in the new project's column.
  void startPodcast(project.path, `${project.path}/${filled.slice(0, end)}`, {
    footage: [filled.slice(end + 1)],
  }).catch(() => undefined);
  return true;
}
