/*
 * Lets work run on a folder's review project only while the record has it as opened, not removed
 * and still the expected one. The record is checked again under the lock, and the id from that
 * second look is the one the work gets.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isReviewFailure, ReviewFailed } from '../client/reviewFailed.ts';
import { markRemoved, readReviewRecord, removedProject } from '../records/reviewRecord.ts';
import { withShareLock } from '../records/shareLock.ts';

async function openedId(project: Folder, expected: string | undefined): Promise<string> {
  const record = await readReviewRecord(project);
  if (record?.removed) throw removedProject();
  if (!record?.projectId || !record.opened) throw new ReviewFailed(404, 'not_shared');
  // Without an expected id, whichever project the folder has now will do.
  if (expected !== undefined && expected !== record.projectId) throw new ReviewFailed(409, 'review_project_changed');
  return record.projectId;
}

/** Changes the review project that the page has shown, or none: the folder may have another one by now. */
export async function withOpenedProject<Result>(
  project: Folder,
  expected: string | undefined,
  work: (projectId: string) => Promise<Result>,
): Promise<Result> {
  // Refuses early, without waiting for the lock.
  await openedId(project, expected);
  return withShareLock(project, 'review', async () => {
    const projectId = await openedId(project, expected);
    return work(projectId).catch(async (failure: unknown) => {
      if (isReviewFailure(failure, 'review_project_removed')) await markRemoved(project, projectId);
      throw failure;
    });
  });
}
