/*
 * Works out which workspaces a person can share to and which one a given project belongs in. The
 * project's own record decides first: an existing review project is looked up at the service, and
 * only without one is a workspace chosen from the list.
 */
import type { ReviewDestination, ReviewSpace } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { readReviewRecord, removedProject } from '../records/reviewRecord.ts';

interface DestinationParts {
  client: Pick<ReviewClient, 'project' | 'spaces'>;
  /** The workspace that the app is signed in to. */
  signedInSpace: () => Promise<string | undefined>;
}

/** The workspaces that the person can share to. */
export async function readSpaces({ client, signedInSpace }: DestinationParts): Promise<ReviewSpace[]> {
  const [signedIn, spaces] = await Promise.all([signedInSpace(), client.spaces()]);
  // `lastUsedAt` becomes milliseconds, with null for a workspace that was never used.
  return spaces.map(({ can_create_review, last_used_at, name, review_entitlements, space_id }) => ({
    id: space_id,
    name,
    signedIn: space_id === signedIn,
    lastUsedAt: last_used_at ? Date.parse(last_used_at) : null,
    canCreate: can_create_review,
    entitlements: review_entitlements,
  }));
}

/** The workspace that the project's link is in, or would go to; null where there is none. */
export async function destinationOf(project: Folder, parts: DestinationParts): Promise<ReviewDestination | null> {
  const record = await readReviewRecord(project);
  // Must come before the look at `projectId`, as a removed record would otherwise still lead to
  // its old project.
  if (record?.removed) throw removedProject();
  if (record?.projectId) {
    const { review_entitlements, sharing_state, space } = await parts.client.project(record.projectId);
    if (!space) return null;
    // The existing link settles the place, so `signedIn` and `lastUsedAt` are fixed values here,
    // not facts about the account.
    return {
      ...space,
      entitlements: review_entitlements,
      existingProjectId: record.projectId,
      resumingRegistration: true,
      sharingState: sharing_state,
      ...{ signedIn: false, lastUsedAt: null, canCreate: true },
    };
  }
  const spaces = await readSpaces(parts);
  // The recorded workspace wins over the signed-in one: with 's2' recorded and 's1' signed in,
  // 's2' is chosen, and 's1' only if 's2' is not in the list. With neither there the result is
  // null.
  const chosen = spaces.find(({ id }) => id === record?.spaceId) ?? spaces.find(({ signedIn }) => signedIn);
  return chosen ? { ...chosen, resumingRegistration: Boolean(record?.registration) } : null;
}
