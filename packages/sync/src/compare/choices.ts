import type { SavedCopy, SeenVersions, Settled, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { existsSync } from 'node:fs';
import type { Measured } from '../attempts/measureRun.ts';
import { ensureComposition } from '../engine/remoteState.ts';
import type { Step, StepResult, SyncRun } from '../engine/syncRun.ts';
import { type GetParts, installVersion } from '../getting/getLatest.ts';
import type { CheckedManifest, SyncSnapshot } from '../records.ts';
import { captureQuiet, refusedCapture } from '../sending/captureWait.ts';
import { type Sending, sendFolder } from '../sending/send.ts';

/** The cloud has another latest version than the person has seen: nothing was done. */
const moved = Symbol('moved');
type Chosen = StepResult | typeof moved;

interface ChoiceParts extends GetParts, Sending {
  /** States of projects that are safe in a copy on this computer, by the digest of their manifest. */
  copied: Map<Folder, { sha256: string; copyPath: Folder }>;
}

interface ChoicesHost extends GetParts {
  /** Runs a step of an operation that ends with the project's status. */
  statusOf: (project: Folder, step: Step, measured?: Measured) => Promise<SyncStatus>;
}

/** The ways out once both sides have changed. None of them loses a version that the person has not seen. */
export function createChoices({ statusOf, ...parts }: ChoicesHost) {
  const copied: ChoiceParts['copied'] = new Map();
  const choose =
    (step: Measured['step'], work: (mine: SyncRun, seen: SeenVersions, parts: ChoiceParts) => Promise<Chosen>) =>
    async (project: Folder, seen: SeenVersions): Promise<Settled> => {
      let hasMoved = false;
      const title = () => parts.host.titleOf(project);
      const run: Step = async (mine) => {
        const chosen = await work(mine, seen, {
          ...{ ...parts, copied, title },
          ...{ syncFolder: parts.host.folder, receivedIn: parts.host.receivedIn },
        });
        hasMoved = chosen === moved;
        return chosen === moved ? { next: 'check' } : chosen;
      };
      const status = await statusOf(project, run, { step, entry: 'project' });
      return { at: hasMoved ? 'stopped' : 'done', status };
    };
  return {
    keepMine: choose('send', keepMine),
    takeTheirs: choose('get', takeTheirs),
    async saveMineAsCopy(project: Folder, conflicts: string[]): Promise<SavedCopy> {
      let copyPath: Folder | undefined;
      const status = await statusOf(project, async (mine) => {
        const captured = await captureQuiet(mine, parts);
        copyPath = await parts.host.copyHere(project);
        if (captured.at === 'captured') copied.set(project, { sha256: captured.manifest.sha256, copyPath });
        return { next: 'local' };
      });
      return copyPath === undefined ? { at: 'stopped', status } : { at: 'saved', copyPath, ids: conflicts };
    },
  };
}

/** The latest version in the cloud, where it is still the one that the person has seen. */
async function seenLatest(
  run: SyncRun,
  { latest }: SeenVersions,
  { title }: ChoiceParts,
): Promise<string | null | typeof moved> {
  run.binding = await ensureComposition(run.binding, { api: run.api, title });
  const { base, composition } = run.binding;
  const now = composition?.latestSnapshotId ?? null;
  return now === (latest ?? base?.snapshotId ?? null) ? now : moved;
}

/** Makes the project as it is here the version that everyone gets. The others stay in the cloud's history. */
async function keepMine(run: SyncRun, seen: SeenVersions, parts: ChoiceParts): Promise<Chosen> {
  const latest = await seenLatest(run, seen, parts);
  return latest === moved ? moved : sendOver(run, seen, latest, parts);
}

function sendOver(run: SyncRun, { conflicts }: SeenVersions, latest: string | null, parts: ChoiceParts) {
  return sendFolder(
    run,
    {
      // With the latest among them the new version is built on that.
      resolvesConflictSnapshotIds: [...conflicts, ...(latest ? [latest] : [])],
      ...(latest && { expectedLatestSnapshotId: latest }),
    },
    parts,
  );
}

/** Puts the other version in the place of the person's, which is kept until that is done. */
async function takeTheirs(run: SyncRun, seen: SeenVersions, parts: ChoiceParts): Promise<Chosen> {
  const latest = await seenLatest(run, seen, parts);
  if (latest === moved) return moved;
  const captured = await run.stage('capture', () => captureQuiet(run, parts));
  if (captured.at !== 'captured') return refusedCapture(captured);
  const mine = captured.manifest;
  const saved = await saveAside(run, mine, parts);
  if (saved && 'next' in saved) return saved;

  const { api, binding } = run;
  const { compositionId, ownerSpaceId, savedHere } = binding;
  const wanted = seen.latest ?? seen.conflicts.find((id) => !savedHere.includes(id)) ?? seen.conflicts[0];
  if (!wanted) return { next: 'check' };
  const theirs = await api.getSnapshot(ownerSpaceId, compositionId, wanted, { manifest: true });
  const installed = await installVersion(run, theirs, { base: mine.document.files, local: mine.document.files }, parts);
  if (installed.next !== 'check') return installed;
  // A conflict that was chosen is the version of this computer alone, until it is sent.
  if (theirs.publicationOutcome !== 'published')
    return sendOver(run, seen, run.binding.base?.snapshotId ?? null, parts);
  for (const id of [...seen.conflicts, ...(saved ? [saved.id] : [])]) await endConflict(run, id);
  return { next: 'check' };
}

/** Brings what the person has here to safety: into the cloud, as a version beside the latest, unless it is kept elsewhere. */
async function saveAside(
  run: SyncRun,
  mine: CheckedManifest,
  parts: ChoiceParts,
): Promise<StepResult | SyncSnapshot | null> {
  const { api, binding } = run;
  const { base, compositionId, ownerSpaceId, projectPath, savedHere } = binding;
  const copy = parts.copied.get(projectPath);
  const isCopied = copy?.sha256 === mine.sha256 && existsSync(copy.copyPath);
  if (base?.manifestSha256 === mine.sha256 || isCopied) return null;
  const last = savedHere.at(-1);
  const before = last && (await api.getSnapshot(ownerSpaceId, compositionId, last));
  if (before && before.manifestSha256 === mine.sha256) return before;
  const sent = await sendFolder(run, {}, parts);
  if (run.tally.published === null) return sent;
  const now = run.binding.savedHere.at(-1);
  return now && now !== last ? api.getSnapshot(ownerSpaceId, compositionId, now) : null;
}

/** A conflict that stays open is told of again; the version that was chosen is here all the same. */
async function endConflict({ api, binding, signal }: SyncRun, id: string): Promise<void> {
  await api.discardConflict(binding.ownerSpaceId, binding.compositionId, id).catch((failure: unknown) => {
    if (signal.aborted) throw failure;
    console.warn('[sync] a conflict stays open:', failure);
  });
}
