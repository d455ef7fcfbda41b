import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed, isReviewFailure } from '../client/reviewFailed.ts';
import type { ReviewExport } from '../client/wire.ts';
import type { ReviewAnswers } from '../records/reviewAnswers.ts';
import { type PendingVersion, changeVersions } from './versionRecord.ts';

interface Order {
  client: Pick<ReviewClient, 'createExport' | 'readExport'>;
  project: Folder;
  pending: PendingVersion;
  /** What the film answers of the reviewers' comments; null when it answers none. */
  answers: ReviewAnswers | null;
  /** The project's files have to go with it. */
  needsFiles: boolean;
}

interface Ordered {
  made: ReviewExport;
  pending: PendingVersion;
}

/** The version at the service: the one that an earlier try has ordered, or a new one. */
export async function orderExport({ answers, client, needsFiles, pending, project }: Order): Promise<Ordered> {
  const known = pending.videoId === null ? undefined : await readKnown(client, pending);
  if (known) return { made: known, pending };
  // What was refused or is gone stays so under its id.
  const begun = pending.videoId === null ? pending : renewed(pending);

  async function send(next: PendingVersion): Promise<Ordered> {
    const reviewSent = next.unanswered ? next.reviewSent : answers;
    const asked: PendingVersion = { ...next, unanswered: true, reviewSent };
    await changeVersions(project, { pending: asked });
    const body = { ...next.body, ...(reviewSent && { from_review: reviewSent }) };
    const made = await client.createExport(next.projectId, body).catch(async (failure: unknown) => {
      // What was refused is not there. After anything else the service may have the order, and a retry repeats it.
      const isRefused = failure instanceof ReviewFailed && failure.status >= 400 && failure.status < 500;
      if (isRefused) await changeVersions(project, { pending: { ...asked, unanswered: false } });
      throw failure;
    });
    const answered = { ...asked, unanswered: false, videoId: made.video_id };
    await changeVersions(project, { pending: answered });
    return { made, pending: answered };
  }

  try {
    return await send(begun);
  } catch (failure) {
    const isRefused = isReviewFailure(failure, 'snapshot_mismatch') && begun.body.snapshot && !begun.unanswered;
    if (!isRefused || needsFiles) throw failure;
    console.warn('[review] snapshot refused; the version goes up without files:', failure.message);
    const { snapshot: _refused, ...body } = begun.body;
    return send(renewed({ ...begun, body, snapshotRefused: true }));
  }
}

async function readKnown(
  client: Order['client'],
  { projectId, videoId }: PendingVersion,
): Promise<ReviewExport | undefined> {
  const known = await client.readExport(projectId, videoId!).catch((failure: unknown) => {
    if (!(failure instanceof ReviewFailed && failure.status === 404)) throw failure;
    return undefined;
  });
  return known?.status === 'failed' || known?.status === 'removed' ? undefined : known;
}

const renewed = (pending: PendingVersion): PendingVersion => ({
  ...pending,
  body: { ...pending.body, client_operation_id: `export-${randomUUID()}` },
  videoId: null,
  unanswered: false,
});
