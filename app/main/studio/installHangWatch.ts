import type { Folder } from '@vantora/studio-contracts/units.ts';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { powerSource, watchHangs } from './hangReports.ts';
import { studioOf } from './studioService.ts';

export function installHangWatch(host: Host, isBusy: (project: Folder) => boolean): void {
  const { mainWindow, shell, log } = host;
  const { open, watches } = projectsOf(host);
  const { filmPages, firstPicture } = studioOf(host);
  void mainWindow.opened.then(() => {
    if (!mainWindow.current) return;
    watchHangs({
      window: mainWindow.current,
      windows: shell.windows,
      desktop: shell.desktop,
      shownProject: () => open.all().find(({ dir }) => watches.isWatched(dir))?.dir,
      isOpening: firstPicture.isPending,
      isAgentBusy: () => open.all().some(({ dir }) => isBusy(dir)),
      hiddenPages: filmPages.listOpen,
      powerSource,
      log,
    });
  });
}
