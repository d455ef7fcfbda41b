/*
 * Works out whether a review version comes with the project's files, and attaches them when a
 * fitting snapshot turns up after the video. Each question for the state first tries to attach,
 * then reads the version record and the cloud match, and derives the answer from both. Pairs the
 * service has called mismatched are remembered in memory, so they aren't sent again in this run of
 * the app.
 */
import type { FilesState, ShareVersion } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import type { ReviewClient, VersionSnapshot } from '../client/reviewClient.ts';
import { isReviewFailure } from '../client/reviewFailed.ts';
import type { CloudMatch, CloudSide } from '../cloudSide.ts';
import { withShareLock } from '../records/shareLock.ts';
import { changeVersions, readVersions } from './versionRecord.ts';

/** Whether people who may edit get the project's files with the video on the page. */
function filesStateOf({ last, source }: ShareVersion, hasFiles: boolean, match: CloudMatch): FilesState {
  const isCurrent = last?.current === true;
  if (match.at === 'off') return { at: 'off' };
  // Comes before the workspace check: files that are already with the current version stay
  // `included` even if the project now matches another workspace.
  if (isCurrent && hasFiles && source !== 'stale') return { at: 'included' };
  if (match.at === 'other_workspace' && (source === 'ready' || source === 'stale'))
    return { at: 'other_workspace', workspace: match.workspace };
  if (source === 'stale') return { at: 'changed' };
  if (source !== 'ready') return { at: isCurrent && hasFiles ? 'included' : 'off' };
  if (isCurrent) return { at: 'not_synced' };
  // This version isn't up yet, so the answer is what it would get: files come along if the project
  // is synced to the same workspace.
  return { at: match.at === 'same' ? 'included' : 'not_synced' };
}

interface FilesParts {
  client: Pick<ReviewClient, 'attachSnapshot'>;
  cloud: Pick<CloudSide, 'match' | 'snapshotFor'>;
}

export function createFilesState({ client, cloud }: FilesParts) {
  /** A version and a snapshot that do not go together, and never will. */
  const mismatched = new Set<string>();
  // One run for each project; calls that come meanwhile share its promise.
  const attaching = new Map<string, Promise<void>>();

  async function attachNow(project: Folder): Promise<void> {
    const { last } = await readVersions(project);
    if (!last || last.files) return;
    const snapshot = await cloud.snapshotFor(project, last.fingerprint);
    if (!snapshot || mismatched.has(pairOf(last.versionId, snapshot))) return;
    await client.attachSnapshot(last.projectId, last.versionId, snapshot).catch((failure: unknown) => {
      // A mismatch is noted and still thrown by the next line, so `files` is not set. Only an
      // already attached snapshot counts as success.
      if (isReviewFailure(failure, 'snapshot_mismatch')) mismatched.add(pairOf(last.versionId, snapshot));
      if (!isReviewFailure(failure, 'snapshot_already_attached')) throw failure;
    });
    await withShareLock(project, 'export', async () => {
      // Read again under the lock, since a newer version may have become the last one during the
      // call; the mark must not land on that.
      const now = await readVersions(project);
      if (now.last?.versionId === last.versionId) await changeVersions(project, { last: { ...now.last, files: true } });
    });
  }

  /** The project may have been synced after its video went up: then its files go to that version now. */
  function attach(project: Folder): Promise<void> {
    const key = pathKey(project);
    const running = attaching.get(key) ?? attachNow(project).finally(() => attaching.delete(key));
    attaching.set(key, running);
    return running;
  }

  return {
    async state(project: Folder, version: () => Promise<ShareVersion>): Promise<FilesState> {
      // Goes first, so that the record read below already shows files attached just now. A failure
      // is only logged and the state is still told.
      await attach(project).catch((failure: unknown) => console.warn('[review] files not attached:', failure));
      const [now, match, { last }] = await Promise.all([version(), cloud.match(project), readVersions(project)]);
      const state = filesStateOf(now, last?.files === true, match);
      // Only `not_synced` in the same workspace needs a second look: if the snapshot is one that
      // can't go with this version, the answer is `off`.
      if (state.at !== 'not_synced' || match.at !== 'same' || !last) return state;
      const snapshot = await cloud.snapshotFor(project, last.fingerprint);
      return snapshot && mismatched.has(pairOf(last.versionId, snapshot)) ? { at: 'off' } : state;
    },
  };
}

const pairOf = (versionId: string, { snapshot_id }: VersionSnapshot) => `${versionId} ${snapshot_id}`;
