/*
 * Lets the person choose the audience and, for invitations, the role and the addresses, before
 * there is a page to hold them. The audience and the role are written to the share's store and
 * nothing is sent from here. `access` comes back from the parent, which works it out from that
 * store, so a pick shows once the parent has rendered again.
 */
import type { AccessMode, ReviewEntitlements } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { AccessMenu } from '../AccessMenu.tsx';
import { editOffer, roles } from '../accessWords.ts';
import { EmailChips } from '../people/EmailChips.tsx';
import { RoleMenu } from '../RoleMenu.tsx';
import { useBusy, useShare, useSharing } from '../SharingContext.ts';

interface WhoFirstProps {
  access: AccessMode;
  workspace: string | undefined;
  /**
   * Null until a destination or a status has brought them.
   */
  entitlements: ReviewEntitlements | null;
  /** What is wrong with the addresses. */
  invalid: string | null;
}

/** Who will be able to open a link that is not there yet. */
export function WhoFirst({ access, entitlements, invalid, workspace }: WhoFirstProps) {
  const { share, sharesFiles } = useSharing();
  const role = useShare(({ inviteRole }) => inviteRole);
  const isBusy = useBusy();
  // Role and addresses show only for `invite`. Picking another audience leaves `inviteRole` as it
  // is, so returning to `invite` shows the same role. `editor` is listed only where `editOffer`
  // answers `offered`.
  return (
    <section aria-label="Who can access" className="mb-2 grid gap-1.5">
      <span className="-mx-2 flex items-center justify-between">
        <AccessMenu
          access={access}
          workspace={workspace}
          entitlements={entitlements}
          busy={isBusy}
          onPick={(initialAudience) => share.set({ initialAudience })}
        />
        {access === 'invite' && (
          <RoleMenu
            label="What invited people can do"
            role={role}
            offered={roles.filter((one) => one !== 'editor' || editOffer(sharesFiles, entitlements) === 'offered')}
            disabled={isBusy}
            onPick={(inviteRole) => share.set({ inviteRole })}
          />
        )}
      </span>
      {access === 'invite' && (
        <>
          <EmailChips disabled={isBusy} />
          {invalid && (
            <p role="alert" className="text-tool text-failed">
              {invalid}
            </p>
          )}
          <p className="mb-1 text-tool text-ink-3">
            People sign in with these addresses. No email is sent; copy the link for them.
          </p>
        </>
      )}
    </section>
  );
}
