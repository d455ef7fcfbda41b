import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { RenderPlace } from './shareRecords.ts';
import { startExport } from '../exports/startExport.ts';

/** A video for the share page: as the project is exported otherwise, but always an MP4. */
export async function renderVideo(project: Pick<RecentProject, 'id' | 'path'>, place: RenderPlace): Promise<string> {
  const { choices, film } = await desktop.render.exportChoices(project.path);
  const video = { ...choices, format: 'mp4' } as const;
  return startExport(project, video, film ?? { width: 1920, height: 1080 }, place, {});
}
