/*
 * Serves the release notes and the changelog to the settings, to the first launch of a new build
 * and to the film. All of them go through `read`, which fetches a file from the release folder and
 * parses it, and yields undefined if either step fails. Each consumer then turns a missing result
 * into its own empty answer.
 */
import type { whatsNewBridge } from '@vantora/studio-contracts/bridge/areas/whatsNew.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { buildNumber } from '@vantora/studio-contracts/updates/buildNumber.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readBuildRecord, releasesOf } from '@vantora/updates/buildRecord.ts';
import { createReleaseFolder, releaseFiles } from '@vantora/updates/feed/releaseFeed.ts';
import { readChangelog, readReleaseNotes } from '@vantora/updates/news/releaseNotes.ts';
import { whatsNewSince } from '@vantora/updates/news/whatsNewSince.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Host } from '../host.ts';

/** What each build has brought: for the settings, for the first launch of a new one, and as a film. */
export function installWhatsNew({ handlers, joints, log, paths }: Host): void {
  // These variables let an unpackaged copy play a build and a release folder; a packaged one
  // ignores both and relies on its own record.
  const { VNA_BUILD_LABEL: played, VNA_DESKTOP_RELEASES: playedFolder } = process.env;
  const record = paths.packaged ? readBuildRecord(paths.resources) : undefined;
  const releases = paths.packaged || !playedFolder ? releasesOf(record) : { folder: playedFolder, keys: [] };
  const build = paths.packaged ? record?.label : played || undefined;

  // On a Mac the installer has shown that film, and not every build ships it.
  const showsInstall =
    paths.packaged && process.platform !== 'darwin' && existsSync(join(paths.resources, 'install-film/index.html'));

  /** Nothing while the makers' folder cannot be reached, as on a train. */
  async function read<Found>(file: string, parse: (content: unknown, folder: string) => Found) {
    // A file that arrives but cannot be parsed ends the same way as one that cannot be fetched: a
    // line in the log and undefined.
    if (!releases) return undefined;
    try {
      return parse(await createReleaseFolder(releases, { log }).notes(file), releases.folder);
    } catch (failure) {
      log(`[updates] ${file} cannot be read: ${(failure as Error).message}`);
      return undefined;
    }
  }
  const changelog = () => read(releaseFiles.changelog, readChangelog);
  // The label becomes part of a file name, so one without a build number is never looked up.
  const notesOf = async (of: string | undefined) =>
    of !== undefined && buildNumber(of) !== undefined
      ? read(releaseFiles.notesOf(of), (content, folder) => readReleaseNotes(content, of, folder))
      : undefined;

  // The default applies only when no build is asked for; an unknown label gives undefined rather
  // than the film of the running build.
  joints.provide('whatsNewFilm', async (asked = build) => {
    const notes = await notesOf(asked);
    return notes && { version: notes.build, scenes: notes.scenes };
  });
  handlers.add({
    'whatsNew:changelog': async () => (await changelog()) ?? [],
    'whatsNew:since': () =>
      whatsNewSince(join(paths.data, 'whats-new.json'), {
        build,
        changelog,
        // Passed as a function, so `whatsNewSince` decides whether the notes are fetched at all.
        read: () => notesOf(build),
        installedAs: showsInstall ? CHANNEL.name : undefined,
      }).catch((failure: unknown) => {
        // Null tells the window there is nothing to show, so a failure here is reported without
        // disturbing the launch.
        noteError(failure, 'whatsNew');
        return null;
      }),
  } satisfies Handlers<typeof whatsNewBridge>);
}
