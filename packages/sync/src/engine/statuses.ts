/*
 * Finds out how a project stands and tells the pages. `status` works from the stored binding and
 * the remembered cloud state, while `check` asks the service, notes the answer in the binding and
 * tells the result. Both go through `guarded`, which drops an answer if the sign-in or the binding
 * changed while it was sought. Bound projects are captured and composed into a status together
 * with refusals, activity and placement; unbound ones are judged by workspace and refusals alone.
 */
import type { Workspace } from '@vantora/projects/workspaces/choosePlacement.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { bindingId } from '../bindings/bindingStore.ts';
import { captureProject } from '../capture/captureProject.ts';
import { misplacedCapture } from '../capture/misplaced.ts';
import type { BindingKey, Capture, SyncBinding } from '../records.ts';
import { type Placement, type RemoteState, composeStatus, isAccessChanged } from '../status/composeStatus.ts';
import type { EngineCore } from './engineCore.ts';
import { readRemoteState, rememberedState } from './remoteState.ts';
import { signedInSpace } from './serviceReads.ts';

const mostTries = 3;

/** How projects stand, as told to pages. */
export function createStatuses(core: EngineCore) {
  const { activity, host, memo, opening, reads, store } = core;

  /** The folder of a bound project as it would be sent. */
  async function captureBound(binding: SyncBinding, signal?: AbortSignal): Promise<Capture> {
    const places = { projectsRoot: host.projectsRoot(), folders: host.workspaceFolders() };
    const misplaced = await misplacedCapture(places, binding);
    // A misplaced folder is itself the answer, and the project is not captured.
    if (misplaced) return misplaced;
    // Only what is already known: until the limits have been read, the capture goes without them.
    const limits = reads.pushLimits(binding, binding.ownerSpaceId);
    return captureProject(binding.projectPath, {
      memo,
      base: binding.base?.manifest.files ?? [],
      ...(limits && { limits }),
      ...(signal && { signal }),
    });
  }

  // With a workspace, its own refusal counts, whatever the kind. Without one, only 'not-enabled'
  // does, from any workspace: a lone 'byok' gives null, 'byok' in one and 'not-enabled' in another
  // give 'not-enabled'.
  async function refusalFor({ account, backend }: BindingKey, space: string | undefined) {
    const refusals = await store.refusals(backend, account, Date.now());
    if (space !== undefined) return refusals[space]?.kind ?? null;
    return Object.values(refusals).some(({ kind }) => kind === 'not-enabled') ? 'not-enabled' : null;
  }

  async function boundStatus(binding: SyncBinding, remote: RemoteState): Promise<SyncStatus> {
    const { ownerSpaceId, seen } = binding;
    return composeStatus({
      refusal: await refusalFor(binding, ownerSpaceId),
      activity: activity.get(bindingId(binding)) ?? null,
      placement: placementOf(binding, reads.knownSpaces()),
      local: await captureBound(binding),
      binding,
      remote,
      isBeingSaved: seen?.isBeingSaved ?? false,
    });
  }

  async function unboundStatus(key: BindingKey): Promise<SyncStatus> {
    // With no workspaces known yet this is null, and the comparison with the place of origin below
    // is left out.
    const space = signedInSpace(reads.knownSpaces() ?? []);
    const refusal = await refusalFor(key, space?.space_id);
    if (refusal === 'not-enabled') return { at: 'hidden' };
    if (refusal) return { at: 'off', reason: refusal };
    const workspace = await host.madeIn(key.projectPath);
    if (workspace && space && workspace.id !== space.space_id)
      return { at: 'off', reason: 'made-elsewhere', workspace };
    return { at: 'not-synced' };
  }

  /** A workspace without sync shows nothing of it, whoever is signed in. */
  async function signedOutStatus(projectPath: Folder): Promise<SyncStatus> {
    // There is no key without a sign-in, so the stored bindings of all accounts are searched for
    // the folder, and the first that fits is used.
    const last = (await store.all()).find((binding) => binding.projectPath === projectPath);
    const refusal = last && (await refusalFor(last, last.ownerSpaceId));
    return refusal === 'not-enabled' ? { at: 'hidden' } : { at: 'off', reason: 'signed-out' };
  }

  /** Without asking the service. */
  async function localStatus(key: BindingKey): Promise<SyncStatus> {
    const { value: binding } = await core.read(key);
    return binding ? boundStatus(binding, rememberedState(binding)) : unboundStatus(key);
  }

  /** A folder that holds the latest version agrees with the cloud, however it came to that. */
  async function withOwnLatest(binding: SyncBinding): Promise<SyncBinding> {
    const { base, seen } = binding;
    // Nothing to do if the cloud has no version, or if the base is that version already.
    if (!seen?.latest || seen.latest.id === base?.snapshotId) return binding;
    const local = await captureBound(binding);
    // The hash decides: with base v1, latest v2 and a folder whose manifest hashes like v2, the
    // base becomes v2. Any difference leaves the base alone, so the folder still counts as changed
    // against v1.
    if (local.at !== 'captured' || local.manifest.sha256 !== seen.latestSha256) return binding;
    const { document: manifest, sha256: manifestSha256 } = local.manifest;
    return { ...binding, base: { snapshotId: seen.latest.id, manifest, manifestSha256 } };
  }

  /** What the service says now is noted, unless somebody has changed the binding meanwhile. */
  async function checkedStatus(key: BindingKey): Promise<SyncStatus> {
    // `at` goes back into `writeIf` below, which is how a change by somebody else in between is
    // noticed.
    const { at, value: binding } = await core.read(key);
    // Read even for an unbound project, because `unboundStatus` only looks at workspaces that are
    // known. A shared binding has no use for them: its placement is null anyway.
    const spaces = binding?.sharedFrom ? null : await reads.spaces();
    if (!binding) return unboundStatus(key);
    const owned = withOwner(binding, spaces);
    // In a workspace that is gone, or isn't the one signed in to, the service isn't asked about
    // the project; the remembered state serves instead.
    const isElsewhere = placementOf(owned, spaces) !== null;
    const [{ binding: told, remote }] = isElsewhere
      ? [{ binding: owned, remote: rememberedState(owned) }]
      : await Promise.all([
          readRemoteState(owned, {
            api: core.apiFor(key, binding),
            title: () => host.titleOf(key.projectPath),
          }),
          binding.sharedFrom ? null : reads.limits(key, binding.ownerSpaceId),
        ]);
    // Only after an answer: offline or refused, the binding has no fresh `latest` to compare the
    // folder with.
    const now = remote.at === 'known' ? await withOwnLatest(told) : told;
    // The list of workspaces may be out of date after such a refusal, so the next check asks for
    // it again.
    if (remote.at === 'refused' && isAccessChanged(remote.kind) && !binding.sharedFrom) reads.forgetSpaces();
    // Compared as text, so a different order of keys counts as a change too and merely costs a
    // write.
    const hasChanged = JSON.stringify(now) !== JSON.stringify(binding);
    // The other change wins: what was found here is dropped, and the status comes from the record
    // as it is now stored.
    if (hasChanged && !(await core.writeIf(now, at))) return localStatus(key);
    return boundStatus(now, remote);
  }

  /**
   * The status of a project for who is signed in when it is known: when that, or the binding, has changed meanwhile, it is
   * found out anew.
   */
  async function guarded(projectPath: Folder, find: (key: BindingKey) => Promise<SyncStatus>): Promise<SyncStatus> {
    for (let tried = 0; tried < mostTries; tried++) {
      const key = await core.keyOf(projectPath);
      if (!key) return signedOutStatus(projectPath);
      // Taken before the search and compared after it; taken later, it would miss a change made
      // during the search.
      const generation = core.generation(key);
      const status = await find(key);
      if (core.generation(key) === generation && (await core.isStill(key))) return status;
    }
    // Reached when three answers in a row were out of date by the time they were found.
    return { at: 'checking' };
  }

  function tell(projectPath: Folder, status: SyncStatus): SyncStatus {
    const under = opening.get(projectPath);
    host.tell({ projectPath, status, ...(under && { opening: under }) });
    return status;
  }

  return {
    captureBound,
    localStatus,
    tell,
    status: (project: Folder) => guarded(project, localStatus),
    check: async (project: Folder) => tell(project, await guarded(project, checkedStatus)),
  };
}

export type Statuses = ReturnType<typeof createStatuses>;

/** Where a project belongs, as far as the person's workspaces are known. */
function placementOf(
  { gettingFromCloud, ownerSpaceId, sharedFrom }: SyncBinding,
  spaces: readonly Workspace[] | null,
): Placement | null {
  // An unknown list is not an empty one: null says nothing about the project, while an empty list
  // makes its workspace 'gone'.
  if (sharedFrom || gettingFromCloud || !spaces) return null;
  const own = spaces.find(({ space_id }) => space_id === ownerSpaceId);
  if (!own) return { at: 'gone' };
  const here = spaces.find(({ bound }) => bound);
  // With a project of A and B bound, the answer is 'other-workspace'. With A bound, or none, the
  // project is in its place.
  if (!here || here === own) return null;
  const named = ({ name, space_id: id }: Workspace) => ({ id, name });
  return { at: 'other-workspace', workspace: named(own), signedIn: named(here) };
}

/**
 * Takes over the current name and kind of the owner. If the workspace isn't in the list, or there
 * is no list, the owner noted last stays.
 */
function withOwner(binding: SyncBinding, spaces: readonly Workspace[] | null): SyncBinding {
  const own = spaces?.find(({ space_id }) => space_id === binding.ownerSpaceId);
  if (!own) return binding;
  return { ...binding, owner: { name: own.name, kind: own.kind === 'personal' ? 'personal' : 'team' } };
}
