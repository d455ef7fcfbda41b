/*
 * Creates a share link and reports the outcome as null or a sentence to show. The link comes first
 * and invitations follow, so a failed invitation leaves a working link and its own message.
 */
import type { AccessMode, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { failureSentence } from '../frame/reports.ts';
import type { Share } from './createShare.ts';
import { checkShareExport } from './exportCheck.ts';
import { grantEach } from './grants.ts';

/**
 * A failed question counts as not ready, which leads to the check of the export.
 */
export const isStoryboardReady = async (project: string): Promise<boolean> =>
  (await desktop.review.storyboardReady(project).catch(() => false)) === true;

/** Opens the project's share page and invites whom the person named. The link stays, also when an invitation fails. */
async function createShareLink(share: Share, access: AccessMode, signal: AbortSignal): Promise<ReviewStatus> {
  const { grantOperations, now, project, set } = share;
  if (!(await isStoryboardReady(project)) && (await checkShareExport(project)))
    throw new Error('The project changed. Prepare a current MP4 before creating the link.');
  // The last point at which cancelling prevents the link; afterwards it only stops further
  // invitations.
  if (signal.aborted) throw new Error('Sharing was cancelled before creating the link.');
  const status = await desktop.review.share(project, undefined, access);
  if (access !== 'invite') return status;
  const { inviteRole, pendingEmails } = now();
  try {
    await grantEach({
      project,
      reviewProjectId: status.projectId,
      emails: pendingEmails,
      role: inviteRole,
      grants: [],
      operations: grantOperations,
      goesOn: () => !signal.aborted,
      // Reads the addresses afresh for each one saved, so those left are the ones still to invite.
      saved: (email) => set({ pendingEmails: now().pendingEmails.filter((one) => one !== email) }),
    });
  } catch (failure) {
    // Set instead of thrown, so the caller still gets the link.
    set({ failure: `The link was created, but email access was not fully saved: ${failureSentence(failure)}` });
  }
  return status;
}

/** Null once the link is there, else why not. */
export async function createLinkNow(share: Share, access: AccessMode): Promise<string | null> {
  // Stands when the run gives no status and reports no failure either.
  let refused = 'Another change of this link is under way. Try again in a moment.';
  const status = await share.run((signal) => createShareLink(share, access, signal), {
    kind: 'linking',
    onFailure: (sentence) => (refused = sentence || 'Couldn’t make the link. Try again.'),
  });
  return status ? null : refused;
}
