import { isWithin } from '@vantora/system/files/unreadable.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import { realpath, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { ProjectService } from '../projects/projectService.ts';

/**
 * `external`: no file of a project. `project`: also those of projects that are open. `replacement`: the same, and what
 * takes the place of a picture or a clip is one file, never all that a folder holds.
 */
export type HandedMode = 'external' | 'project' | 'replacement';

const realOf = (path: string) => realpath(path).catch(() => path);

/** What a page names to be brought into a film: the person has handed it over, and it is not another film's own. */
export async function checkHandedPaths(
  projects: Pick<ProjectService, 'open' | 'recents' | 'folder'>,
  paths: unknown,
  event: Pick<CallEvent, 'sender'>,
  mode: HandedMode,
): Promise<string[]> {
  const handed = readHandedPaths(paths, event);
  const listed = (await projects.recents.read()).map(({ path }) => path);
  const ofProjects = await Promise.all([projects.folder.path, ...listed].map(realOf));
  const allowed = mode === 'external' ? [] : await Promise.all(projects.open.all().map(({ dir }) => realOf(dir)));
  for (const path of handed) {
    const file = await realOf(path);
    const holds = (folder: string) => isWithin(folder, file);
    if (ofProjects.some(holds) && !allowed.some(holds))
      throw new Refusal(`${basename(path)} lies among your projects. Copy it out of there, then add the copy.`);
    if (mode === 'replacement' && (await stat(file).catch(() => undefined))?.isFile() === false)
      throw new Refusal('Choose a file to take its place.');
  }
  return handed;
}
