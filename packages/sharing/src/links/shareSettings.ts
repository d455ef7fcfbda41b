import type { AccessMode, ReviewEntitlements, ReviewRole } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed, isReviewFailure } from '../client/reviewFailed.ts';
import type { ShareSettings } from '../client/wire.ts';

/** Who may open a new link. Where the workspace has no team, the person must choose "public" themselves. */
export function accessFor(entitlements: ReviewEntitlements | null | undefined, asked?: AccessMode): AccessMode {
  if (entitlements === undefined) return asked ?? 'team';
  if (entitlements === null) throw new ReviewFailed(503, 'review_entitlement_unavailable');
  if (asked) return asked;
  if (entitlements.allowed_collaborative_access_modes.includes('team')) return 'team';
  const { workspace_id } = entitlements;
  const reason = 'review_public_consent_required';
  throw new ReviewFailed(402, reason, { details: { reason, workspace_id } });
}

/** Somebody else may have changed the settings meanwhile: then it is tried once more over theirs. */
export async function updateShareSettings(
  client: Pick<ReviewClient, 'share' | 'updateShare'>,
  projectId: string,
  change: { access: AccessMode } | { role: ReviewRole },
): Promise<ShareSettings> {
  const wanted = 'access' in change ? { access_mode: change.access } : { default_role: change.role };
  const write = async () => {
    const { revision, ...now } = await client.share(projectId);
    const next = { ...now, ...wanted };
    // Outside the workspace nobody edits by a link.
    if (next.access_mode !== 'team' && next.default_role === 'editor') next.default_role = 'commenter';
    return client.updateShare(projectId, { ...next, expected_revision: revision });
  };
  return write().catch((failure: unknown) => {
    if (!isReviewFailure(failure, 'revision_conflict')) throw failure;
    return write();
  });
}
