/*
 * Answers the page's calls about the versions of a podcast edit and the pieces in them. A path
 * goes through the check of the open projects before the versions service gets it, and all calls
 * but the listing run inside `answered`. followVersions ties the service to the rest of the app:
 * it hears of project moves, and adds what a project's version mark says to the podcast's fields.
 */
import { readVersionMark } from '@vantora/podcast/versions/versionsFile.ts';
import type { podcastVersionsBridge } from '@vantora/studio-contracts/bridge/areas/podcast/versions.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { answered } from './answered.ts';
import { podcastOf } from './podcastService.ts';
import { versionsOf } from './versionService.ts';

/**
 * Both flags must be exactly true; any other value, undefined too, counts as off. They are read at
 * each call, so a change counts without building the handlers again.
 */
const areOn = () => flagNow('desktop-workflow-versions') === true && flagNow('desktop-workflow-pieces') === true;

export function buildVersionHandlers(host: Host): Handlers<typeof podcastVersionsBridge> {
  const versions = versionsOf(host);
  const { check } = projectsOf(host).open;

  // Shared by the calls for one piece and for several. It asks for the podcast flag and not for
  // areOn, so pieces are recorded even while versions are off.
  const record = (path: Folder, pieces: readonly unknown[], entryId: unknown) =>
    answered('recordPiece', async () => {
      if (flagNow('desktop-podcast') !== true) throw new Refusal("Podcast edit isn't available in this version.");
      // Wrapping and flattening takes off one level: a list of two pieces stays those two, and a
      // value that is no list becomes a list of one.
      await versions.recordPieces(await check(path), [pieces].flat(), entryId);
      podcastOf(host).tell(path);
    });

  return {
    'podcast:versions': async (_event, path) => (areOn() ? versions.view(await check(path)) : null),

    'podcast:newVersion': (_event, path, seed, { name, prepare, background } = {}) =>
      answered('newVersion', async () => {
        if (!areOn()) throw new Refusal("Versions aren't available in this version of Vantora.");
        // A seed that is no list counts as no pieces, and the version is still made.
        const pieces = Array.isArray(seed) ? seed : [];
        return versions.make(await check(path), pieces, { name, prepare, background });
      }),

    'podcast:switchVersion': (_event, path, id) =>
      answered('switchVersion', async () => ({ path: await versions.switchTo(await check(path), id) })),
    'podcast:renameVersion': (_event, path, id, name) =>
      answered('renameVersion', async () => versions.rename(await check(path), id, name)),
    'podcast:removeVersion': (_event, path, id) =>
      answered('removeVersion', async () => {
        await versions.remove(await check(path), id);
        return { path: null };
      }),
    'podcast:changePiece': (_event, path, change) =>
      answered('changePiece', async () => ({ path: await versions.changePiece(await check(path), change) })),
    'podcast:recordPiece': (_event, path, piece) => record(path, [piece], piece?.entryId),
    'podcast:recordEpisodePieces': (_event, path, pieces, entryId) => record(path, pieces, entryId),
    'podcast:carried': (_event, path, nodeId) =>
      answered('carried', async () => versions.carried(await check(path), nodeId)),
    'podcast:unfilePiece': (_event, path, nodeId) =>
      answered('unfilePiece', async () => versions.unfile(await check(path), nodeId)),
  };
}

/** Versions know each other by their folders: they hear of every move. */
export function followVersions(host: Host): void {
  const versions = versionsOf(host);
  host.joints.hear('projectMove', versions.leave);
  podcastOf(host).addFields(async (project) => {
    // A project without a mark gives an empty object here, so neither field is added.
    const { format, clip } = (await readVersionMark(project)) ?? {};
    return { ...(format && { format }), ...(clip && { clip: { id: clip.id, title: clip.title } }) };
  });
}
