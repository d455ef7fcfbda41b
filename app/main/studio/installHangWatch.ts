/*
 * Starts the hang watch once the main window has opened. The watch gets functions where an answer
 * changes with time, so each look sees the projects of that moment.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../host.ts';
import { powerSource, watchHangs } from './hangReports.ts';
import { studioOf } from './studioService.ts';

export function installHangWatch(host: Host, isBusy: (project: Folder) => boolean): void {
  const { joints, mainWindow, shell, log } = host;
  const projects = () => joints.ask('projects');
  const { filmPages, firstPicture } = studioOf(host);
  void mainWindow.opened.then(() => {
    // There may be no current window by the time this runs, and then no watch starts.
    if (!mainWindow.current) return;
    watchHangs({
      window: mainWindow.current,
      windows: shell.windows,
      desktop: shell.desktop,
      shownProject: () =>
        projects()
          ?.all()
          .find(({ dir }) => projects()!.isWatched(dir))?.dir,
      isOpening: firstPicture.isPending,
      // Before projects are provided the chain gives undefined, which counts as not busy.
      isAgentBusy: () =>
        projects()
          ?.all()
          .some(({ dir }) => isBusy(dir)) ?? false,
      hiddenPages: filmPages.listOpen,
      powerSource,
      log,
    });
  });
}
