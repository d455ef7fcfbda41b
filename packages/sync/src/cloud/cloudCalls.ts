/*
 * Opens, copies and finds cloud projects for the rest of the program. Whatever brings a project
 * here passes through one inner open, which first waits for a single sweep and then hands over to
 * the opening. Calls that know just a composition id look up its workspace first; the others take
 * it from a binding or from the caller.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { existsSync } from 'node:fs';
import type { EngineCore } from '../engine/engineCore.ts';
import { SyncRefused } from '../engine/runner.ts';
import { signedInSpace } from '../engine/serviceReads.ts';
import type { Statuses } from '../engine/statuses.ts';
import { createCloudOpening } from '../getting/openFromCloud.ts';
import type { SharedFrom } from '../records.ts';
import { createCloudLists } from './cloudLists.ts';

interface SharedProject {
  space: string;
  compositionId: string;
  sharedFrom: SharedFrom;
}

/** Projects that lie in the cloud, whether or not they lie here too. */
export function createCloudCalls(core: EngineCore, statuses: Statuses) {
  const opening = createCloudOpening(core, statuses);
  const { cloudCopies, cloudProjects, remove, spaceOf } = createCloudLists(core);
  let swept: Promise<void> | undefined;

  async function open(...asked: Parameters<typeof opening.open>): Promise<Folder> {
    // The promise is kept, so calls at the same time share one sweep. A failed sweep is logged and
    // counts as done: it neither blocks opening nor runs again.
    swept ??= opening.sweep().catch((failure: unknown) => console.warn('[sync] get sweep:', failure));
    await swept;
    return opening.open(...asked);
  }
  async function spaceFor(compositionId: string): Promise<string> {
    // The workspace remembered from a listing goes first, because the project may lie in another
    // one than the person is signed in to. Without it, spaces that cannot be read end as
    // signed-out.
    const space = spaceOf(compositionId) ?? signedInSpace((await core.reads.spaces()) ?? [])?.space_id;
    if (space) return space;
    throw new SyncRefused('signed-out');
  }

  return {
    cloudCopies,
    cloudProjects,
    remove,
    callOff: opening.callOff,
    /** Answers where it lies now. */
    open: async (compositionId: string) => open({ space: await spaceFor(compositionId), compositionId }),
    /** Makes of the latest version a project that does not sync. */
    copy: async (compositionId: string, name: string) =>
      open({ space: await spaceFor(compositionId), compositionId, copy: { name, entry: 'workspace-tab' } }),

    /** The same for a project that syncs. */
    async copyLatest(project: Folder, name: string): Promise<Folder> {
      const key = await core.keyOf(project);
      const binding = key && (await core.read(key)).value;
      // Without a key nothing can be looked up, so that is signed-out; a key without a binding
      // means that the project does not sync.
      if (!binding) throw new SyncRefused(key ? 'unbound' : 'signed-out');
      if (binding.sharedFrom) throw new Refusal('To copy it, make your own copy from its share page.');
      const { compositionId, ownerSpaceId: space } = binding;
      return open({ space, compositionId, copy: { name, entry: 'popover' } });
    },

    /** A project that somebody shares for editing. "off": nobody is signed in. */
    async findShared(space: string, compositionId: string) {
      const key = await core.keyOf('');
      if (!key) return { at: 'off' as const };
      // A binding whose folder is gone does not count, so the answer is then "none" and not
      // "linked".
      const own = (await core.store.list(key.backend, key.account)).find(
        (binding) =>
          binding.ownerSpaceId === space && binding.compositionId === compositionId && existsSync(binding.projectPath),
      );
      if (!own) return { at: 'none' as const };
      const { at } = await statuses.status(own.projectPath);
      return { at: 'linked' as const, unsent: at === 'changes-to-send' || at === 'both-changed' };
    },
    /** By review project: where the person works on what others share. */
    async sharedHere(): Promise<ReadonlyMap<string, Folder>> {
      const key = await core.keyOf('');
      const own = key ? await core.store.list(key.backend, key.account) : [];
      const shared = own.filter(({ projectPath, sharedFrom }) => sharedFrom && existsSync(projectPath));
      // The filter above lets only bindings with sharedFrom through, which the assertion relies
      // on. Should two share a review project, the later one in the list wins.
      return new Map(shared.map(({ projectPath, sharedFrom }) => [sharedFrom!.reviewProjectId, projectPath]));
    },
    openShared: (project: SharedProject) => open(project),
  };
}
