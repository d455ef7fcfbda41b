import type { ShareVersion } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReadSource } from './exportSource.ts';
import type { ModerationRecord } from './moderationRecord.ts';
import type { Versions } from './versions.ts';
import { type VersionFailure, readVersions } from './versionRecord.ts';

const blockedSentence = "New versions can't be shared from this project, because a video went against the guidelines.";
/** After so many rejections the service takes nothing more. */
const lastStrikes = 2;

interface StateParts {
  sourceOf: ReadSource;
  versions: Pick<Versions, 'stepOf'>;
}

interface Known {
  projectId: string;
  /** The newest video that people see there; absent while that is not known. */
  latestReadyVersionId?: string | null | undefined;
  moderation: ModerationRecord | undefined;
}

/** The video on the project's review page, the one that is on its way, and why the last one did not get there. */
export async function versionState(
  project: Folder,
  { latestReadyVersionId, moderation, projectId }: Known,
  { sourceOf, versions }: StateParts,
): Promise<ShareVersion> {
  const [source, { failure, last }] = await Promise.all([sourceOf(project), readVersions(project)]);
  const shown = last?.projectId === projectId ? last : null;
  const isNewest = latestReadyVersionId === undefined || shown?.versionId === latestReadyVersionId;
  const failed = failure?.projectId === projectId && failure.exportKey === source.key ? failure : null;
  return {
    last: shown && { exportedAt: shown.exportedAt, current: isNewest && shown.fingerprint === source.fingerprint },
    source: source.state,
    exporting: versions.stepOf(project),
    failure: null,
    ...(failed && moderated(failed, moderation)),
  };
}

/** What a rejection says goes before what the failed try said. */
function moderated(failed: VersionFailure, moderation: ModerationRecord | undefined): Partial<ShareVersion> {
  const { exportHelps, final, held, reason, sentence } = failed;
  const filesMissing = reason === 'source_changed' || reason === 'snapshot_mismatch';
  const state = { failure: sentence, retryable: !final, exportHelps, held, ...(filesMissing && { filesMissing }) };
  const rejected = moderation?.rejected;
  const isLast = final && !exportHelps && !held;
  const rejection = rejected && {
    reviewRequest: rejected.reviewRequest,
    lastStrike: (rejected.strikes ?? 0) >= lastStrikes,
  };
  if (isLast && reason === 'export_blocked') {
    const isCleared = rejected?.reviewRequest === 'resolved';
    if (rejection && isCleared && !moderation?.blockedAfterReview)
      return { ...state, failure: rejected.message, retryable: true, rejection };
    return { ...state, failure: blockedSentence, blocked: true, ...(rejection && !isCleared && { rejection }) };
  }
  if (isLast && reason === 'content_rejected' && rejection) return { ...state, failure: rejected.message, rejection };
  return state;
}
