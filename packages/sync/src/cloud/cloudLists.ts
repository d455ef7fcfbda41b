/*
 * Reads the lists of cloud projects and joins them with the bindings on this computer. Listing a
 * workspace also remembers where each composition lies, which spaceOf and remove use later, so a
 * project from another workspace should be listed before it is named by its id alone. Cards are
 * read for the first projects of a workspace and kept across calls. A service failure in one
 * workspace marks that one as unreachable and leaves the others listed.
 */
import type { Workspace } from '@vantora/projects/workspaces/choosePlacement.ts';
import type {
  CloudProject,
  CloudProjects,
  CloudWorkspace,
  SyncedFolder,
} from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type { SyncAllowance } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { existsSync } from 'node:fs';
import { SyncApiError, toldRefusal } from '../api/syncApiError.ts';
import type { EngineCore } from '../engine/engineCore.ts';
import { SyncRefused } from '../engine/runner.ts';
import { signedInSpace } from '../engine/serviceReads.ts';
import { previewForCard } from '../previews/cardPreview.ts';
import { observePreview } from '../previews/observePreview.ts';
import type { BindingKey, Composition, SyncBinding } from '../records.ts';

/**
 * Checked after each page, so more may be gathered than this before the list is cut.
 */
const mostListed = 500;
/** Of each workspace: those that a person sees without scrolling far. */
const mostCards = 24;
/**
 * One set of slots serves all workspaces together, so four cards are read at once in total, not
 * four for each workspace.
 */
const cardsAtOnce = 4;

type CardFacts = Pick<CloudProject, 'latest' | 'previewUrl'>;

/** What lies in the cloud, of all workspaces of who is signed in. */
export function createCloudLists(core: EngineCore) {
  const { reads, store } = core;
  const inSlot = createSlots(cardsAtOnce);
  /** A version stays as it is; its picture may come later. */
  const cards = new Map<string, CardFacts>();
  /** Where pages may name a project by its id alone. */
  const spaces = new Map<string, string>();

  async function compositionsOf(key: BindingKey, space: string) {
    const api = core.apiFor(key, {});
    const found: Composition[] = [];
    let token: string | null = null;
    do {
      const page: Awaited<ReturnType<typeof api.listCompositions>> = await api.listCompositions(
        space,
        token ?? undefined,
      );
      found.push(...page.items);
      token = page.nextToken;
    } while (token && found.length < mostListed);
    // Before the cut below, so that ids past the limit can still be found by spaceOf.
    for (const { id } of found) spaces.set(id, space);
    // With pages of 200, reading stops at 600: 500 are returned and capped is true. Exactly 500
    // without a further token is a whole list, and capped is false.
    return { found: found.slice(0, mostListed), capped: token !== null || found.length > mostListed };
  }

  async function cardOf(key: BindingKey, space: string, { id, latestSnapshotId }: Composition): Promise<CardFacts> {
    if (!latestSnapshotId) return {};
    const name = `${space} ${latestSnapshotId}`;
    const known = cards.get(name);
    // A card without a picture is read again at the next listing, since the picture may have come
    // by then.
    if (known?.previewUrl) return known;
    const api = core.apiFor(key, {});
    try {
      const { createdAt, createdBy, createdByName } = await api.getSnapshot(space, id, latestSnapshotId);
      // A preview that fails gives null and not an error, so the date and the person behind the
      // version are still shown.
      const preview = await observePreview('read', async () =>
        previewForCard(await api.getPreview(space, id, latestSnapshotId)),
      ).catch(() => null);
      const latest = { createdAt: Date.parse(createdAt), createdBy, ...(createdByName && { createdByName }) };
      const facts = { latest, previewUrl: preview?.url ?? null };
      cards.set(name, facts);
      return facts;
    } catch (failure) {
      console.warn('[sync] a card was not read:', (failure as Error).message);
      // Nothing is put into the map here, so the next listing tries again.
      return {};
    }
  }

  async function workspaceList(
    key: BindingKey,
    { name, space_id: id }: Workspace,
    here: readonly SyncBinding[],
  ): Promise<CloudWorkspace> {
    try {
      const { capped, found } = await compositionsOf(key, id);
      // The order of the list is kept, so that facts[at] below belongs to the project at the same
      // place. From the 25th on there are no facts, and spreading undefined adds nothing.
      const facts = await Promise.all(found.slice(0, mostCards).map((one) => inSlot(() => cardOf(key, id, one))));
      const projects = found.map(({ id: compositionId, title }, at): CloudProject => {
        const own = here.find((binding) => binding.ownerSpaceId === id && binding.compositionId === compositionId);
        return { compositionId, title, projectPath: own?.projectPath ?? null, ...facts[at] };
      });
      return { id, name, projects, unreachable: null, capped };
    } catch (failure) {
      // Other errors are thrown on and make the whole call fail, as Promise.all does not wait for
      // the other workspaces.
      if (!(failure instanceof SyncApiError)) throw failure;
      if (failure.kind !== 'offline') console.warn('[sync] a list was refused:', toldRefusal(failure));
      const unreachable = failure.kind === 'offline' ? 'offline' : 'failed';
      return { id, name, projects: [], unreachable, capped: false };
    }
  }

  /** Folders that are gone sync no more. */
  const bindingsHere = async ({ account, backend }: BindingKey) =>
    (await store.list(backend, account)).filter(({ projectPath }) => existsSync(projectPath));

  return {
    /** The workspace of a project that was listed; without one, that of who is signed in. */
    spaceOf: (compositionId: string) => spaces.get(compositionId),

    async cloudProjects(): Promise<CloudProjects> {
      const key = await core.keyOf('');
      if (!key) return { at: 'signed-out' };
      const [all, refusals] = await Promise.all([reads.spaces(), store.refusals(key.backend, key.account, Date.now())]);
      if (!all) return { at: 'offline' };
      // Only a remembered refusal of the kind "not-enabled" hides a workspace. If that leaves
      // none, the answer is "hidden", not an empty list.
      const syncing = all.filter(({ space_id }) => refusals[space_id]?.kind !== 'not-enabled');
      if (!syncing.length) return { at: 'hidden' };
      const own = await bindingsHere(key);
      const signedIn = signedInSpace(all)?.space_id;
      // A folder is away if its workspace is not the one signed in to, except where it came from a
      // share.
      const here = own.map(({ compositionId, ownerSpaceId, projectPath, sharedFrom }): SyncedFolder => ({
        ...{ projectPath, ownerSpaceId, compositionId },
        away: !sharedFrom && ownerSpaceId !== signedIn,
      }));
      return { at: 'listed', here, workspaces: await Promise.all(syncing.map((one) => workspaceList(key, one, own))) };
    },

    /** What takes up the room of the workspace that the person is signed in to. */
    async cloudCopies(): Promise<{
      copies: { compositionId: string; title: string; projectPath?: string }[];
      allowance: SyncAllowance | null;
      capped: boolean;
    }> {
      const key = await core.keyOf('');
      const space = key && signedInSpace((await reads.spaces()) ?? []);
      if (!key || !space) return { copies: [], allowance: null, capped: false };
      const [{ capped, found }, limits, own] = await Promise.all([
        compositionsOf(key, space.space_id),
        reads.limits(key, space.space_id),
        bindingsHere(key),
      ]);
      const copies = found.map(({ id: compositionId, title }) => {
        const here = own.find((binding) => binding.compositionId === compositionId);
        return { compositionId, title, ...(here && { projectPath: here.projectPath }) };
      });
      // Limits that could not be had give a null allowance; the copies are listed all the same.
      return { copies, capped, allowance: limits && { used: limits.compositions, limit: limits.maxCompositions } };
    },

    /** For everyone in the workspace. The folder on this computer stays, and syncs no more. */
    async remove(compositionId: string): Promise<void> {
      const key = await core.keyOf('');
      const space = key && (spaces.get(compositionId) ?? signedInSpace((await reads.spaces()) ?? [])?.space_id);
      if (!space) throw new SyncRefused('signed-out');
      // The cloud goes first: if it refuses, the error ends the call here and the folders stay
      // bound.
      await core.apiFor(key, {}).removeComposition(space, compositionId);
      reads.forgetLimits(key, space);
      // Unlike the lists, this also takes bindings whose folder is gone, so none stays behind for
      // the removed composition.
      for (const binding of await store.list(key.backend, key.account))
        if (binding.compositionId === compositionId) await core.unbind(binding);
    },
  };
}
