/*
 * Registers the folder's review project, binds its storyboard if it has one, and opens the page,
 * all under the folder's lock. The record is written after registering and again after opening, so
 * a repeated call finds the saved id and skips the registration, but binds, checks and opens
 * again.
 */
import type { AccessMode } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';
import { SpaceMoveFailed } from '../client/failureWords.ts';
import type { ReviewProject } from '../client/wire.ts';
import { ensureReviewRecord, registerReviewProject, writeReviewRecord } from '../records/reviewRecord.ts';
import { withShareLock } from '../records/shareLock.ts';
import { accessFor } from './shareSettings.ts';

export interface NewShare {
  title: string;
  spaceId: string | null;
  audience: AccessMode | undefined;
  ownerEmail: string | null;
  /** The page shows this composition's storyboard. */
  composition: string | null;
  /** There is no film for it yet. */
  storyboardOnly: boolean;
}

type Client = Pick<ReviewClient, 'bindComposition' | 'checkStoryboard' | 'open' | 'project' | 'register' | 'spaces'>;

/** Gives the project its page at the service. What was begun before goes on, and makes no second one. */
export async function shareProject(project: Folder, client: Client, share: NewShare): Promise<ReviewProject> {
  if (share.storyboardOnly && !share.composition) throw new ReviewFailed(409, 'storyboard_workspace_mismatch');
  return withShareLock(project, 'review', async () => {
    const record = await ensureReviewRecord(project, share.spaceId);
    const space = (await client.spaces()).find(({ space_id }) => space_id === record.spaceId);
    // Decided before registering, so a share that still needs consent leaves no project behind. A
    // space that is not in the list gives undefined, and then the asked mode or 'team' is taken.
    const audience = accessFor(space?.review_entitlements, share.audience);
    const projectId =
      record.projectId ??
      (await registerReviewProject(client, project, record, share.title).catch((failure: unknown) => {
        if (!(failure instanceof SpaceMoveFailed)) throw failure;
        // Thrown anew to add the space's name, which only this function has looked up.
        throw new SpaceMoveFailed(failure.reason, { space: space?.name }, failure);
      }));
    const registered = { ...record, registration: null, projectId, ownerEmail: share.ownerEmail };
    // Saved at once: if binding or opening fails, the next try goes on with this id.
    if (!record.projectId) await writeReviewRecord(project, registered);
    if (share.composition) await client.bindComposition(projectId, share.composition);
    if (share.storyboardOnly) {
      await client.checkStoryboard(projectId).catch((cause: unknown) => {
        throw new ReviewFailed(422, 'storyboard_invalid', { cause });
      });
    }
    const opened = await client.open(projectId, audience);
    // `opened` is set only after the service has opened the page.
    await writeReviewRecord(project, { ...registered, opened: true });
    return opened;
  });
}
