/*
 * Brings a version from the cloud into the project without overwriting what was changed here. The
 * files here are captured, then compared with the base and the wanted version in a plan; a plan
 * with blocked paths installs nothing and leaves the answer to the check that follows. Otherwise
 * the contents are first gathered in staging and then installed, so a download that breaks off has
 * not touched the project. Failures of reading and installing the version become statuses in
 * `statusAfter`, while an abort is thrown on.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { SyncApiError } from '../api/syncApiError.ts';
import { bindingId } from '../bindings/bindingStore.ts';
import type { HashMemo } from '../capture/hashMemo.ts';
import { installPartsFor } from '../engine/installParts.ts';
import { ensureComposition } from '../engine/remoteState.ts';
import type { SyncHost } from '../engine/syncHost.ts';
import type { StepResult, SyncRun } from '../engine/syncRun.ts';
import { installSnapshotFiles } from '../installs/installSnapshotFiles.ts';
import { LinkedFolderError } from '../installs/linkedFolder.ts';
import { type InstallPlan, planInstall } from '../installs/planInstall.ts';
import type { Blob, CheckedManifest, SyncedFile, SyncSnapshot } from '../records.ts';
import { type CaptureParts, captureQuiet, refusedCapture } from '../sending/captureWait.ts';
import { failed } from '../sending/verification.ts';
import { SyncTransferError } from '../transfers/syncTransferError.ts';
import { fillStaging, SnapshotChanged } from './fillStaging.ts';

export interface GetParts extends CaptureParts {
  host: SyncHost;
  memo: HashMemo;
}

/** Puts the newest version from the cloud into the project, as far as nothing that the person has made here is lost. */
export async function getLatest(run: SyncRun, parts: GetParts): Promise<StepResult> {
  const { api, key } = run;
  const local = await localFiles(run, parts);
  // An array has no `next`, so this tells a refused capture from a list of files, also from an
  // empty one.
  if ('next' in local) return local;
  // The composition is brought up to date before its latest version is compared with the base, and
  // the run's own binding takes the result.
  run.binding = await ensureComposition(run.binding, { api, title: () => parts.host.titleOf(key.projectPath) });
  const { base, composition, compositionId, ownerSpaceId } = run.binding;
  const latest = composition?.latestSnapshotId;
  // With no version in the cloud, or the one that is the base already, there is nothing to fetch.
  if (!latest || latest === base?.snapshotId) return { next: 'check' };
  try {
    const snapshot = await api.getSnapshot(ownerSpaceId, compositionId, latest, { manifest: true });
    const manifest = snapshot.manifest!;
    const plan = await planFor(run, manifest, local);
    // The status that a check finds says that both sides have changed.
    if (plan.blocked.length) return { next: 'check' };
    await installPlan(run, { snapshot, manifest, plan, local }, parts);
    return { next: 'check' };
  } catch (failure) {
    return statusAfter(run, failure);
  }
}

/** Puts a version into the project, in the place of `base`: what else lies there stays. */
export async function installVersion(
  run: SyncRun,
  snapshot: SyncSnapshot,
  { base, local }: { base: readonly SyncedFile[]; local: readonly SyncedFile[] },
  parts: GetParts,
): Promise<StepResult> {
  const manifest = snapshot.manifest!;
  // Unlike in `getLatest`, saved versions are not consulted here: a path that the given base does
  // not clear stays blocked, and nothing is installed.
  const plan = planInstall({ base, local, target: manifest.document.files });
  try {
    if (!plan.blocked.length) await installPlan(run, { snapshot, manifest, plan, local }, parts);
    return { next: 'check' };
  } catch (failure) {
    return statusAfter(run, failure);
  }
}

/** A folder that is only being made is what the person has of the project: nothing. */
async function localFiles(run: SyncRun, parts: GetParts): Promise<SyncedFile[] | StepResult> {
  // Without this, the unfinished folder would be captured as if its state were the person's work.
  if (run.binding.gettingFromCloud) return [];
  const captured = await run.stage('capture', () => captureQuiet(run, parts));
  return captured.at === 'captured' ? captured.manifest.document.files : refusedCapture(captured);
}

async function planFor(run: SyncRun, { document }: CheckedManifest, local: SyncedFile[]): Promise<InstallPlan> {
  const versions = { base: run.binding.base?.manifest.files ?? [], local, target: document.files };
  const plan = planInstall(versions);
  // The saved versions cost one request each, so they are read only when the first plan is
  // blocked.
  return plan.blocked.length ? planInstall({ ...versions, saved: await savedStates(run) }) : plan;
}

/** What this folder has brought to the cloud as a version of its own is not lost when it is replaced here. */
async function savedStates({ api, binding }: SyncRun): Promise<(path: ProjectPath, local: Blob | null) => boolean> {
  const { compositionId, ownerSpaceId, savedHere } = binding;
  const read = (id: string) =>
    api.getSnapshot(ownerSpaceId, compositionId, id, { manifest: true }).catch((failure: unknown) => {
      // Other failures are thrown on, since a version that could not be read must not be taken for
      // one that is gone.
      if (failure instanceof SyncApiError && failure.kind === 'not-found') return undefined; // it is gone, and keeps nothing
      throw failure;
    });
  const kept = await Promise.all(savedHere.map(read));
  const versions = kept.flatMap((version) =>
    version ? [new Map(version.manifest!.document.files.map(({ path, sha256 }) => [path, sha256]))] : [],
  );
  // One saved version with the same contents at this path is enough. A file missing here and in
  // that version gives undefined on both sides, so a removal counts as saved too.
  return (path, local) => versions.some((files) => files.get(path) === local?.sha256);
}

interface Ready {
  snapshot: SyncSnapshot;
  manifest: CheckedManifest;
  plan: InstallPlan;
  local: readonly SyncedFile[];
}

async function installPlan(run: SyncRun, { local, manifest, plan, snapshot }: Ready, parts: GetParts) {
  const { key, signal, tally } = run;
  // The folder depends on the binding alone, not on the version. Contents are named by digest, so
  // what an earlier try fetched also serves a newer version.
  const staging = stagingOf(parts.host.folder, key);
  const { removes, writes } = plan;
  try {
    const fetched = await run.stage('download', () =>
      fillStaging(run, {
        ...{ snapshotId: snapshot.id, files: writes, staging },
        local: { project: key.projectPath, files: local },
      }),
    );
    signal.throwIfAborted();
    Object.assign(tally, { files: fetched.filesTotal, bytes: fetched.bytesTotal });
  } catch (failure) {
    // Only an abort clears the staging folder. After any other failure it stays, and the next try
    // goes on with what is there.
    if (signal.aborted) await rm(staging, { recursive: true, force: true });
    throw failure;
  }
  const facts = { snapshotId: snapshot.id, manifest: manifest.document, manifestSha256: manifest.sha256 };
  // The base moves on only for a version that was published; one with another outcome is installed
  // without becoming the base.
  const advanceBase = snapshot.publicationOutcome === 'published';
  const { sharedFrom } = run.binding;
  // Counts as the person's own only if the project is not shared from somebody and the signed-in
  // person made this version. While nobody is known, it is false.
  const fromSelf = !sharedFrom && snapshot.createdBy !== '' && snapshot.createdBy === parts.host.userId();
  const install = { ...facts, projectPath: key.projectPath, staging, removes, writes, advanceBase, fromSelf };
  const { skipped } = await run.stage('install', () => installSnapshotFiles(install, installPartsFor(run, parts)));
  // `getProject` reads `received` to tell whether files were installed, so it is set after the
  // install has succeeded.
  Object.assign(tally, { received: true, skipped: skipped.length });
}

const stagingOf = (syncFolder: Folder, key: SyncRun['key']) => join(syncFolder, 'staging', bindingId(key));

function statusAfter(run: SyncRun, failure: unknown): StepResult {
  // This comes first because an abort can surface as a transfer error, and would otherwise be
  // shown as being offline or as a failed download.
  if (run.signal.aborted) throw failure;
  if (failure instanceof LinkedFolderError)
    return failed({ reason: 'capture', problems: [{ path: failure.path, problem: 'symlink' }] });
  if (failure instanceof SnapshotChanged) return failed({ reason: 'server', code: null });
  // The version can no longer be had, so the service is asked anew how the project stands.
  if (failure instanceof SyncApiError && failure.kind === 'snapshot-not-downloadable') return { next: 'check' };
  // Failures that are not understood here go on to the caller instead of being shown as a status.
  if (!(failure instanceof SyncTransferError)) throw failure;
  if (failure.kind === 'transient') return { next: 'status', status: { at: 'offline', changes: null } };
  console.warn('[sync] get failed:', failure.kind, failure.status);
  return failed({ reason: 'server', code: `download_${failure.kind}` });
}
