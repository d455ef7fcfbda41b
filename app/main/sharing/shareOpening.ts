/*
 * Joins the steps of opening somebody's share to the services of this app. The opener gets
 * functions for reading a link, copying a version, finding or opening a shared composition in the
 * sync engine, and showing the result in the main window. Its changes leave as bridge events, and
 * the page's calls come back through the handlers below, which use the opener of the same host. An
 * archive copy and a linked composition are separate ways to get a project.
 */
import { createVersionCopier } from '@vantora/sharing/opening/copyVersion.ts';
import { readShare } from '@vantora/sharing/opening/readShare.ts';
import { createShareOpener } from '@vantora/sharing/opening/shareOpener.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { shareOpenBridge } from '@vantora/studio-contracts/bridge/areas/shareOpen.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { track } from '@vantora/system/reports/track.ts';
import { basename, join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { projectsOf } from '../projects/projectService.ts';
import { openingSplashOf } from '../shell/openingSplash.ts';
import { studioOf } from '../studio/studioService.ts';
import { syncOf } from '../sync/syncService.ts';
import { sharingOf } from './sharingService.ts';

/** Projects that others share, from the link to a project of the person's own. */
export const shareOpeningOf = oncePerApp((host: Host) => {
  const { emit, mainWindow, paths } = host;
  const projects = projectsOf(host);
  const { client } = sharingOf(host);
  const sync = syncOf(host);
  const splash = openingSplashOf(host);
  return createShareOpener({
    readSummary: (link) => readShare(client, link),
    copy: createVersionCopier({
      client,
      placeForNew: projects.placeForNew,
      recents: projects.recents,
      openArchive: projects.openArchive,
      workFolder: join(paths.data, 'composition-sync'),
      recordReceived: studioOf(host).received.record,
    }),
    cloud: {
      // Without a sync engine the answer is { at: 'off' } and not an error. The space is not asked
      // in that case.
      findLinked: async (spaceId, compositionId) =>
        (await sync.engine())?.cloud.findShared(spaceId, compositionId) ?? { at: 'off' },
      async open({ compositionId, owner, reviewProjectId, spaceId: space }) {
        const engine = await sync.engine();
        // The owner is left out altogether when there is none, so the record has no empty field.
        const sharedFrom = { reviewProjectId, ...(owner && { owner }) };
        return engine!.cloud.openShared({ space, compositionId, sharedFrom });
      },
    },
    async show(project) {
      const [id, opening] = [projectIdOf(project), splash.begin(basename(project))];
      opening.advance(1);
      // The cover is set up before the project is presented and the window goes to it, so it is in
      // place when the page arrives. The id here must be the one in the address below.
      splash.coverUntilShown(id, opening);
      await projects.present(project);
      await mainWindow.show(`/?project=${id}`);
    },
    onChange: (view) => emit('shareOpen:changed', view),
    onLinked: () => emit('shareOpen:linked', undefined),
    track,
  });
});

export function buildShareOpenHandlers(host: Host): Handlers<typeof shareOpenBridge> {
  const opener = shareOpeningOf(host);
  return {
    'shareOpen:current': opener.current,
    'shareOpen:copy': (_event, id, versionId) => opener.copy(id, versionId),
    'shareOpen:work': (_event, id) => opener.work(id),
    'shareOpen:dismiss': (_event, id) => opener.dismiss(id),
    'shareOpen:retry': (_event, id) => opener.retry(id),
  };
}
