/*
 * Holds, once per app, the brand kits of whoever is signed in: the client for the service, the
 * copies of files on this disk, and the notes that requests get. Files reach the disk through
 * `cache`, which `warm` and the context folders share. A new sign-in empties the cache and the
 * page media, so that one account's files are not shown to the next. Code that changes a kit
 * passes the result through `changed`, which tells the pages and starts the warming.
 */
import type { Person } from '@vantora/brands/client/brandCall.ts';
import { createKitClient } from '@vantora/brands/client/kitClient.ts';
import { createContextFileOps } from '@vantora/brands/context/contextFileOps.ts';
import { createContextFolders } from '@vantora/brands/context/contextFolder.ts';
import { createKitFileAdder } from '@vantora/brands/files/kitFileAdder.ts';
import { createKitFileCache } from '@vantora/brands/files/kitFileCache.ts';
import { createKitMediaSource } from '@vantora/brands/files/kitMediaSource.ts';
import { createPageMedia } from '@vantora/brands/files/pageMedia.ts';
import { type KitForRequest, createBrandKitNotes } from '@vantora/brands/note/brandKitNotes.ts';
import { type CopyIntoProject, warmKit } from '@vantora/brands/note/placeKitFiles.ts';
import { pickedKit } from '@vantora/brands/projectKits.ts';
import { referenced } from '@vantora/runs/runFolders.ts';
import { type BrandKit, WORKSPACE_KIT } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { replaceUnder } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';

/** The brand kits of the person's workspace, and what projects get of them. */
export const brandsOf = oncePerApp((host: Host) => {
  const { emit, joints, paths, quit } = host;
  // Asked anew at each use, since the account can change, or not be there yet, while this service
  // stays.
  const account = () => joints.ask('account');
  const signInNow = () => account()?.payer();
  const person: Person = { access: async (refused) => account()?.readAccess(refused), signInNow };
  const client = createKitClient(person);
  const source = createKitMediaSource(person.access);
  const cache = createKitFileCache(join(paths.data, 'brand-kits'), { source });
  const adder = createKitFileAdder({ person });
  const media = createPageMedia(join(paths.data, 'brand-kit-media'), source);
  const contextFor = createContextFolders({
    root: join(paths.data, 'brand-kit-context'),
    cache,
    // Names the context folders that jobs still live refer to. It is a function, so the jobs are
    // looked at when the folders are managed, not at the start; without a jobs service the list is
    // empty.
    held: () =>
      (joints.ask('jobs')?.all() ?? [])
        .filter(isLive)
        .flatMap(({ attachments = [] }) => referenced(attachments, ['kit-context'])),
  });

  const clearMedia = () =>
    media.reset().catch((failure: unknown) => {
      console.warn('[brand kits] media cleanup failed:', (failure as Error).name);
    });
  // The media is cleared at the start as well as at quitting, which covers an app that ended
  // without its quit steps. A failure is just logged, so it cannot hold up either.
  void clearMedia();
  quit.step('work', 'clearKitMedia', clearMedia);
  let last = signInNow();
  joints.hear('account', () => {
    // The account also tells that it was renewed, or is out of reach.
    if (signInNow() === last) return;
    // Stored before the clean-up, so that a further event for the same sign-in stops at the
    // comparison above.
    last = signInNow();
    cache.reset();
    void clearMedia();
    emit('brandKits:changed', {});
  });

  const copy: CopyIntoProject = async (project, files, onLanded) => {
    const { assertProjectWritable, histories } = studioOf(host);
    assertProjectWritable(project);
    // Failures are gathered instead of thrown at once. Of three files with a bad second one, the
    // first and third land and are reported through `onLanded`, and then the second's failure is
    // thrown.
    const failures: unknown[] = [];
    // As if they had always been there: an undo takes back what was made with them, and leaves them.
    await histories.amend(
      project,
      files.map(({ path }) => path),
      async () => {
        for (const { from, path } of files)
          await replaceUnder(project, path, (temporary) => copyFile(from, temporary)).then(
            () => onLanded(path),
            (failure: unknown) => failures.push(failure), // which keeps none of the others back
          );
      },
    );
    // Thrown after `amend` has ended, so that one bad file does not break off the amending for
    // those that landed.
    if (failures.length) throw failures[0];
  };

  async function kitFor(project: Folder, named?: string | null): Promise<KitForRequest | null> {
    const isNamed = typeof named === 'string' && named !== WORKSPACE_KIT;
    // Leaving the name out and naming the workspace kit both mean the project's own pick. A null
    // from the request itself means no kit, and the pick is not read.
    const id = named === undefined || named === WORKSPACE_KIT ? await pickedKit(project) : named;
    if (id === null) return null;
    // A kit id counts as picked whether it came from the request or the project; `isNamed` tells
    // the two apart. With 'kit-a' named both are true, with 'kit-a' from the project just
    // `isPicked`.
    if (id !== WORKSPACE_KIT) return { id, isPicked: true, isNamed };
    // What is left is the workspace kit, whose real id has to be asked for. A workspace without
    // one gives null, like a project without a kit.
    const own = await client.defaultKit();
    return own === null ? null : { id: own, isPicked: false, isNamed: false };
  }

  /** Brings all of a kit to this disk: what agents and films need of it is then there at once. */
  async function warm(kit: BrandKit): Promise<void> {
    await warmKit(cache, kit);
    await contextFor(kit);
  }
  // For callers that do not wait: the failure is noted here, as it would otherwise be an unhandled
  // rejection.
  const warmSoon = (kit: BrandKit) => void warm(kit).catch((failure: unknown) => noteError(failure, 'warmBrandKit'));

  return {
    client,
    person,
    cache,
    adder,
    media,
    contextFileOps: createContextFileOps(client, adder),
    kitFor,
    warm,
    warmSoon,
    /** After each change: pages read the kit again, and its new files come to this disk. */
    changed<Kit extends BrandKit | undefined | null>(kit: Kit): Kit {
      // Null and undefined pass through without an event, and the kit comes back with its type
      // unchanged, so a caller can wrap its result in this call.
      if (kit) {
        emit('brandKits:changed', { kitId: kit.brand_kit_id });
        warmSoon(kit);
      }
      return kit;
    },
    noteFor: createBrandKitNotes({ client, cache, copy, contextFor, kitFor, signInNow }),
  };
});

export type BrandService = ReturnType<typeof brandsOf>;
