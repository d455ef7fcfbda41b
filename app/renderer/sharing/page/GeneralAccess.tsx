/*
 * Lets the owner set who can open the link and which role the link gives. Both menus write through
 * setAccess, one field at a time, and show what the status reports rather than a local choice. The
 * role menu appears for public and team access, where the link itself gives a role.
 */
import type { ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { track } from '../../frame/reports.ts';
import { AccessMenu } from '../AccessMenu.tsx';
import { editOffer, roleRecords, roles } from '../accessWords.ts';
import { LockedEditorItem, RoleMenu } from '../RoleMenu.tsx';
import { setAccess } from '../shareOperations.ts';
import { useBusy, useSharing } from '../SharingContext.ts';

/** Who can open the link, and what they may do there. Invited people have roles of their own. */
export function GeneralAccess({ status }: { status: ReviewStatus }) {
  const { share, sharesFiles } = useSharing();
  const isBusy = useBusy();
  const { access, entitlements, role, space } = status;
  // Public access on a project that shares files is settled before the entitlements are looked at:
  // 'editor' leaves the list and a locked item takes its place.
  const offer = access === 'public' && sharesFiles ? 'locked-public' : editOffer(sharesFiles, entitlements);
  // 'disabled' still lists the editor role; 'hidden' and 'locked-public' drop it.
  const offered = roles.filter((one) => one !== 'editor' || offer === 'offered' || offer === 'disabled');
  return (
    <section aria-label="General access" className="-mx-2 flex h-row items-center justify-between">
      <AccessMenu
        access={access}
        workspace={space?.name}
        entitlements={entitlements}
        busy={isBusy}
        onPick={(picked) => picked !== access && void setAccess(share, { access: picked })}
      />
      {(access === 'public' || access === 'team') && (
        <RoleMenu
          label="What people with the link can do"
          role={role}
          offered={offered}
          disabled={isBusy}
          onPick={(picked) => {
            // The menu is drawn for team and public access alone, so whatever is not 'team' here
            // is a public link.
            if (offer !== 'hidden')
              track(`share_role_set:${roleRecords[picked]}:${access === 'team' ? 'workspace' : 'link'}`);
            void setAccess(share, { role: picked });
          }}
        >
          {offer === 'locked-public' && <LockedEditorItem />}
        </RoleMenu>
      )}
    </section>
  );
}
