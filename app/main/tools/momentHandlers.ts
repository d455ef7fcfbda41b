/*
 * Supplies Moments and library videos to pages, and brings a single Moment into a project.
 * `createMomentLibrary` holds the one list that both the page handlers and other parts of the app
 * read, taken from the first source that has something to give. Accounts and feeds are asked for
 * through `joints` at the time of each call, so they may come and go after installing.
 */
import { isRecord } from '@vantora/projects/projectFolder.ts';
import { libraryMomentsReader } from '@vantora/tools/library/libraryMoments.ts';
import { libraryVideosReader } from '@vantora/tools/library/libraryVideos.ts';
import { prepareMoments } from '@vantora/tools/library/momentFolders.ts';
import { remixNotesReader } from '@vantora/tools/library/remixNotes.ts';
import type { Moment, momentsBridge } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import type { Joints, MomentLibrary } from '../joints.ts';
import { momentBundlesOf } from './momentBundles.ts';

export interface MomentParts {
  paths: Pick<Host['paths'], 'data' | 'packaged' | 'resources'>;
  env: NodeJS.ProcessEnv;
  joints: Pick<Joints, 'ask'>;
}

/** Short pieces of films to begin from. Without the library there are those that ship with the app, if any. */
export function buildMomentHandlers(
  { paths, env, joints }: MomentParts,
  { list }: Pick<MomentLibrary, 'list'> = createMomentLibrary({ paths, env, joints }),
): Handlers<typeof momentsBridge> {
  // A packaged app takes no file names from the environment: with the empty object each lookup
  // below gives undefined.
  const standIns = paths.packaged ? {} : env;
  // The bundles are passed as a function, so that the notes follow a change of account.
  const readNotes = remixNotesReader(join(paths.data, 'moments'), () => momentBundlesOf({ joints, paths }));
  const access = async () => joints.ask('account')?.access();
  const readVideos = libraryVideosReader({ access, standInFile: standIns.VNA_DESKTOP_LIBRARY_VIDEOS });

  return {
    'moments:list': list,
    async 'moments:videos'() {
      const { videos, expiresAt } = await readVideos({ offlineIsNone: true });
      // A page gets null, not an empty list, when there are no videos; otherwise it gets a shallow
      // copy of each.
      return videos.length ? { videos: videos.map((video) => ({ ...video })), expiresAt } : null;
    },
    'moments:remix': async (_event, moment) =>
      readNotes(typeof moment === 'string' ? (await list()).find(({ id }) => id === moment) : moment),
    'moments:exposed': (_event, owner, personalized) =>
      joints.ask('momentFeed')?.exposed(String(owner), personalized === true),
  };
}

/** The Moments, also for what is made of them without a request that names them. */
export function createMomentLibrary({ paths, env, joints }: MomentParts): MomentLibrary {
  const standIns = paths.packaged ? {} : env;
  const readMoments = libraryMomentsReader({
    access: async (refused) => joints.ask('account')?.readAccess(refused),
  });

  // Tries the sources in order: the feed, the library, then a manifest file. A feed that is
  // present is final, even when it has no Moments; an empty library leads on to the file.
  async function list(): Promise<Moment[]> {
    const feed = joints.ask('momentFeed');
    if (feed) return feed.moments();
    // With a manifest named in the environment the library is not asked at all, so that the file
    // decides.
    const library = standIns.VNA_DESKTOP_MOMENTS ? [] : await readMoments();
    if (library.length > 0) return library;
    const manifest = await readJsonOr(standIns.VNA_DESKTOP_MOMENTS || join(paths.resources, 'moments.json'), {});
    const moments = isRecord(manifest) && Array.isArray(manifest.moments) ? manifest.moments : [];
    // Entries are checked one by one, so a bad one does not spoil the rest: { id: 'a' } stays,
    // while { id: 7 } and a bare string are dropped.
    return moments.filter((moment): moment is Moment => isRecord(moment) && typeof moment.id === 'string');
  }

  return {
    list,
    // Presents the Moment as the sole attachment of a request, so that `prepareMoments` does the
    // work as it does for real requests. The id a1 goes in as the path moment:a1, and the path
    // that comes back on the first attachment is the result.
    async fetch(projectPath, { bundle, id }) {
      const attachments = [{ kind: 'moment', path: `moment:${id}`, moment: { id, bundle } }];
      const ready = await prepareMoments(
        { attachments, engine: 'claude', projectPath },
        momentBundlesOf({ joints, paths }),
      );
      // Must stand before the return, which takes for granted that there is an attachment.
      if (ready?.notTaken) throw new Refusal(ready.notTaken.message);
      return ready!.attachments![0]!.path;
    },
  };
}
