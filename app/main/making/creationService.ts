/*
 * Connects the making of pictures, clips and music with the rest of the app. Finished files go
 * into the project through the media service, words go to the transcripts, and avatar use is noted
 * for its owner. Most links are functions, so the other services are reached when a creation needs
 * them and not while this one is built.
 */
import { createCreations } from '@vantora/making/creations.ts';
import { payingOf } from '../account/paying/payingService.ts';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { performersOf } from './performerService.ts';
import { voicesOf } from './voiceService.ts';
import { transcriptsOf } from '../words/transcriptService.ts';

/** Pictures, clips and music that the maker's service makes for projects. */
export const creationsOf = oncePerApp((host: Host) => {
  const { avatars, who } = voicesOf(host);
  const stop = new AbortController();
  // What is under way is found again by the next launch.
  host.cleanup.add(() => stop.abort());
  return createCreations({
    payer: () => (host.joints.ask('account') ? payingOf(host).payer : undefined),
    serviceAddress: async () => (await host.joints.ask('account')?.access())?.address,
    async importFile(project, file, name, { signal, via }) {
      const step = { label: `Made ${name}` };
      // Only a file made for a tool while a job is active in the project is imported as part of
      // that turn. In any other case the key is left out altogether.
      const inTurn = via === 'tool' && host.joints.ask('jobs')?.hasActive(project);
      const { files } = await mediaOf(host).importInto({
        ...{ project, files: [{ file, name }], step, signal },
        ...(inTurn && { inTurn }),
      });
      // One file was given, so the first entry is its record.
      return files[0]!.relPath;
    },
    performers: performersOf(host),
    keepWords: (project, path, words) => transcriptsOf(host).known.keep(project, path, words),
    avatars: {
      chooseLook: async (group, how) => avatars.library.chooseLook(group, how, stop.signal),
      async used(avatar, video) {
        // Without a known owner the use is not noted, as there would be nobody to list it under.
        const owner = who();
        if (owner !== undefined) await avatars.uses.note(owner, avatar, video);
      },
    },
    showsPeople: (file) => footageOf(host).showsPeople(file),
    keepAwake: () => host.shell.desktop.keepAwake('Making media'),
    changed: () => host.emit('assetCreation:changed', undefined),
    resumed: (project, row) => host.joints.listeners('creationResumed').forEach((hear) => hear(project, row)),
    signal: stop.signal,
  });
});
