/*
 * Fetches the latest snapshot of a cloud project into a staging folder and builds a project folder
 * from it, which is bound for sync unless a copy was asked for. A request goes through open, which
 * answers with a folder that is here already or joins a running download, then measured, which
 * reports the outcome, then bring, which does the work. The running map joins equal requests,
 * while the opening map of the core marks staging folders in use, so that sweep passes over them.
 * Failures leave through explain, as a word for the reports and an error for the person.
 */
import { placeProject } from '@vantora/projects/placeProject.ts';
import { folderNameFrom } from '@vantora/projects/projectNames.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { SyncApiError } from '../api/syncApiError.ts';
import { amountOf } from '../attempts/syncEvents.ts';
import type { EngineCore } from '../engine/engineCore.ts';
import { SyncRefused } from '../engine/runner.ts';
import type { Statuses } from '../engine/statuses.ts';
import { buildFolder } from '../installs/buildFolder.ts';
import type { BindingKey, CheckedManifest, Composition, SharedFrom, SyncBinding, SyncSnapshot } from '../records.ts';
import { readReceivedMark } from '../receivedMark.ts';
import { SyncTransferError } from '../transfers/syncTransferError.ts';
import { fillStaging } from './fillStaging.ts';

/**
 * It also identifies a running download: open compares requests as JSON text, so the same fields
 * in another order count as a different request. The space is the one that owns the project,
 * matched against ownerSpaceId in the bindings.
 */
export interface CloudOpenRequest {
  space: string;
  compositionId: string;
  /** Somebody else's share through which it is opened. */
  sharedFrom?: SharedFrom;
  /** A copy that does not sync, under this name; without one it is named after the project. */
  copy?: { name: string; entry: 'popover' | 'workspace-tab' };
}

/**
 * The composition and its etag come from one read and go into the new binding together; the
 * manifest says what to fetch and becomes the binding's base.
 */
interface Found {
  composition: Composition;
  etag: string | null;
  snapshot: SyncSnapshot;
  manifest: CheckedManifest;
}

const nothingKept = 'Nothing was kept on this computer.';

/** Brings projects from the cloud to this computer: whole, or not at all. What had come when one was cut short is not fetched again. */
export function createCloudOpening(core: EngineCore, { check }: Pick<Statuses, 'check'>) {
  const { host, opening, store } = core;
  /** Two presses on one card open it once. */
  const running = new Map<string, { asked: string; open: Promise<Folder>; controller: AbortController }>();

  /** Where a project of the cloud lies already. A folder that is out of reach may lie on a drive that is not connected. */
  async function findHere({ account, backend }: BindingKey, { compositionId, space }: CloudOpenRequest) {
    // A binding whose folder can't be reached doesn't end the search, since a later one for the
    // same project may still have its folder.
    for (const binding of await store.list(backend, account)) {
      if (binding.compositionId !== compositionId || binding.ownerSpaceId !== space) continue;
      if (existsSync(binding.projectPath)) return binding;
    }
    return undefined;
  }

  async function find(key: BindingKey, request: CloudOpenRequest, signal: AbortSignal): Promise<Found> {
    const { compositionId, space } = request;
    const api = core.apiFor(key, request, signal);
    const read = await api.getComposition(space, compositionId);
    const latest = read.at === 'fresh' ? read.composition.latestSnapshotId : null;
    if (read.at !== 'fresh' || !latest) throw new Refusal('Nothing has been synced to that project yet.');
    const snapshot = await api.getSnapshot(space, compositionId, latest, { manifest: true });
    return { composition: read.composition, etag: read.etag, snapshot, manifest: snapshot.manifest! };
  }

  async function bring(key: BindingKey, request: CloudOpenRequest, signal: AbortSignal) {
    const { compositionId, copy, sharedFrom, space } = request;
    // The name depends only on backend, account and project, so a later attempt lands in the same
    // folder. A copy and a synced opening of one project share it too, which is why open refuses
    // one while the other runs. The zero character keeps the parts apart: "ab" with "c" and "a"
    // with "bc" give different names.
    const staging = join(host.folder, 'staging', contentHash([key.backend, key.account, compositionId].join('\0')));
    // Has to be set before anything is fetched: report reads this entry, and sweep spares a folder
    // that has one.
    opening.set(staging, { ownerSpaceId: space, compositionId, duplicate: copy !== undefined });
    const report = (status: SyncStatus) => host.tell({ projectPath: staging, status, opening: opening.get(staging)! });
    try {
      const { composition, etag, manifest, snapshot } = await find(key, request, signal);
      const { files } = manifest.document;
      const filling = { api: core.apiFor(key, request, signal), report, signal };
      const fetched = await fillStaging(
        { ...filling, binding: { compositionId, ownerSpaceId: space } },
        { snapshotId: snapshot.id, files, staging },
      );
      // Who works on somebody else's project has made its newest version, not all that is in it.
      const isOwnWork = !sharedFrom && snapshot.createdBy !== '' && snapshot.createdBy === host.userId();
      // What others share lies with the person's own new projects: its workspace may be none of theirs.
      const { folder: root, mark, workspace } = await host.placeForNew(sharedFrom ? undefined : space);
      // Starts from who made the snapshot and may be corrected in build. The recents entry made in
      // list depends on the corrected value.
      let isStranger = !isOwnWork;
      const openedAt = new Date().toISOString();
      // A copy with a blank name of a project titled "Film" asks for "Film copy". When
      // folderNameFrom leaves nothing of a title, the folder is called "Untitled".
      const { path } = await placeProject({
        root,
        name: folderNameFrom(copy ? copy.name.trim() || `${composition.title} copy` : composition.title) || 'Untitled',
        pickFreeName: true,
        async build(project) {
          await buildFolder(files, staging, project);
          const all = files.map(({ path: file }) => file);
          // The person's own snapshot can still hold files that came from others. The mark is read
          // from the project itself, so buildFolder has to be done first. In somebody else's
          // snapshot every file counts as received.
          const told = isOwnWork ? await readReceivedMark(project, all) : { files: all, isStranger };
          isStranger = told.isStranger;
          if (told.files.length) await host.noteReceived(project, told.files);
        },
        async stamp(project) {
          await mark?.(project);
        },
        async list(projectPath, name) {
          // Calling off still works here, after the files were fetched and before the project is
          // bound or listed as recent.
          signal.throwIfAborted();
          // The list knows no folder of the cloud's that would not sync.
          if (!copy) {
            const base = { snapshotId: snapshot.id, manifest: manifest.document, manifestSha256: manifest.sha256 };
            // The path has to follow the spread key, which was made before the folder had a place.
            // With the fetched snapshot as base, later changes are measured against exactly what
            // was put here.
            await core.bindAnew({
              ...{ ...key, projectPath, version: 1, compositionId, ownerSpaceId: space, boundAt: Date.now() },
              ...{ composition, etag, base, inflight: null, savedHere: [] },
              ...(sharedFrom && { sharedFrom, ...(workspace && { placedIn: workspace }) }),
            } as SyncBinding);
          }
          await host.recents.touch({ path: projectPath, name, openedAt, ...(isStranger && { received: true }) });
        },
      });
      // Building moves contents out of here, but those of files that may not lie in a project can
      // remain.
      await rm(staging, { recursive: true, force: true });
      return { path, files: fetched.filesTotal, bytes: fetched.bytesTotal };
    } catch (failure) {
      // Only an opening that was called off gives up its contents. After another failure they stay
      // for the next attempt, or until sweep finds them old.
      if (signal.aborted) await rm(staging, { recursive: true, force: true });
      throw failure;
    } finally {
      opening.delete(staging);
    }
  }

  async function open(request: CloudOpenRequest): Promise<Folder> {
    const key = await core.keyOf('');
    if (!key) throw new SyncRefused('signed-out');
    // A copy is made anew even when the project lies here already.
    const here = request.copy ? undefined : await findHere(key, request);
    if (here) return here.projectPath;
    const id = [key.backend, key.account, request.compositionId].join('\0');
    const asked = JSON.stringify(request);
    const known = running.get(id);
    if (known?.asked === asked) return known.open;
    if (known) throw new Refusal('That project is on its way to this computer already. Wait until it is here.');
    const controller = new AbortController();
    // Nothing is awaited between the look into running and the entry below, so two requests can't
    // both find it free.
    const mine = { asked, controller, open: measured(key, request, controller.signal) };
    running.set(id, mine);
    // The entry goes after a failure as well; otherwise an equal request would be handed the old
    // rejection instead of a new attempt.
    return mine.open.finally(() => running.delete(id));
  }

  async function measured(key: BindingKey, request: CloudOpenRequest, signal: AbortSignal): Promise<Folder> {
    const since = Date.now();
    const { copy } = request;
    const [event, fields] = copy
      ? (['desktop_sync_duplicated', { version: 'latest', entry: copy.entry }] as const)
      : (['desktop_sync_opened_from_cloud', {}] as const);
    try {
      const { bytes, files, path } = await bring(key, request, signal);
      const outcome = copy ? 'made' : 'opened';
      track(event, { ...fields, outcome, ...amountOf({ files, bytes }), duration_ms: Date.now() - since });
      const entry = copy ? 'duplicate_cloud' : request.sharedFrom ? 'share_link' : 'open_cloud';
      await host
        .noteInstalled(path, { sync_attempt_id: randomUUID(), entry })
        .catch((failure: unknown) => noteError(failure, 'noteInstalled'));
      // A copy has no binding whose status could be checked. The folder is complete by now, so a
      // failing check is noted and doesn't undo the opening.
      if (!copy) await check(path).catch((failure: unknown) => noteError(failure, 'checkOpened'));
      return path;
    } catch (failure) {
      // When the account has changed meanwhile, that is given as the reason whatever the failure
      // was, since errors such as a refused access would only follow from it.
      const [reason, told] = (await core.isStill(key)) ? explain(failure) : explain(new SyncRefused('signed-out'));
      track(event, { ...fields, outcome: 'failed', reason, duration_ms: Date.now() - since });
      throw told;
    }
  }

  return {
    open,
    // Entries are not removed here: each one goes when its open settles.
    callOff: () => running.forEach(({ controller }) => controller.abort()),
    /** What was fetched for openings that nobody has gone on with. */
    async sweep(): Promise<void> {
      const folder = join(host.folder, 'staging');
      // Seven days: 7 × 86,400,000 ms is 604,800,000 ms.
      const old = Date.now() - 7 * 86_400_000;
      for (const name of await unlessMissing(readdir(folder), [])) {
        const { mtimeMs } = await stat(join(folder, name));
        // Age alone is not enough, because an opening may have just taken up an old folder again.
        if (mtimeMs < old && !opening.has(join(folder, name))) await rm(join(folder, name), { recursive: true });
      }
    },
  };
}

/** The word for the reports, and a sentence that says what is left here. */
function explain(failure: unknown): [reason: string, told: Error] {
  const told = (reason: string, sentence: string, then: string): [string, Error] => [
    reason,
    new Refusal(`${sentence} ${nothingKept} ${then}`, { cause: failure }),
  ];
  // Comes before the general Refusal, whose own sentence is passed on as it is.
  if (failure instanceof SyncRefused)
    return told('signed-out', 'The sign-in changed while it downloaded.', 'Get it again.');
  if (failure instanceof Refusal) return ['error', failure];
  const isOffline = failure instanceof SyncTransferError && failure.kind === 'transient';
  // A transient transfer error counts as offline, a service error keeps its own kind, and the rest
  // becomes "error". A kind without a case below is reported as "server".
  const kind = isOffline ? 'offline' : failure instanceof SyncApiError ? failure.kind : 'error';
  switch (kind) {
    case 'offline':
      return told(kind, "You're offline.", "Try again when you're back online.");
    case 'signed-out':
      return told(kind, 'The sign-in changed while it downloaded.', 'Get it again.');
    case 'composition-not-found':
    case 'not-found':
      return ['removed', new Refusal('That project is no longer in Zentrik.', { cause: failure })];
    case 'byok':
    case 'forbidden':
    case 'no-write-role':
      return ['no-access', new Refusal(`This account can't get that project. ${nothingKept}`, { cause: failure })];
    case 'not-enabled':
      return [kind, new Refusal(`Sync isn't on for this workspace yet. ${nothingKept}`, { cause: failure })];
    case 'error':
      return told('error', "Couldn't get that project.", 'Try again.');
    default:
      return told('server', "Zentrik couldn't send that project.", 'Try again.');
  }
}
