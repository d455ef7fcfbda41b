import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { FinishedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { posterAddress } from '../frame/project/ProjectPicture.tsx';
import { failureSentence, noteError } from '../frame/reports.ts';
import { readFinished } from './projectExports.ts';

/** Programs and the file manager open from a window only; a browser tab offers the film as a download. */
export const hasFileManager = () => 'revealExport' in desktop.render;

export const videoAddress = ({ id }: Pick<RecentProject, 'id'>, { filename }: Pick<FinishedExport, 'filename'>) =>
  projectAddress(id, 'renders/file', filename);

/** A project that was new when it was opened had no poster yet. */
export const pictureAddress = (project: RecentProject, width: number) =>
  posterAddress(project) ?? projectAddress(project.id, 'thumbnail', FILM_PAGE, { t: 1, w: width });

export function openVideo(project: RecentProject, { filename }: FinishedExport): void {
  void told(project, desktop.render.openExport(project.path, filename), 'Could not open the video.');
}

export function showVideo(project: RecentProject, { filename }: FinishedExport): void {
  void told(project, desktop.render.revealExport(project.path, filename), 'Could not show the video.');
}

export function showFolder({ path }: RecentProject, { filename }: FinishedExport): void {
  desktop.render.revealExportFolder(path, filename).catch((failure: unknown) => noteError(failure, 'showExportFolder'));
}

/** A film that could not be opened may have been moved: the list is read anew. */
async function told({ path }: RecentProject, work: Promise<void>, otherwise: string) {
  try {
    await work;
  } catch (failure) {
    noticeChannel('share').showNotice(failureSentence(failure, otherwise), 'error');
    await readFinished(path);
  }
}
