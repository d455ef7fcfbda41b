/*
 * Shows one invited person with a menu to change the role or revoke the invitation. Both actions
 * go through `people.run`, which ignores a call while another is at work, makes the change under
 * the share's lock and then reads the list again. The row keeps no state of its own: a new role
 * shows once the fresh grant arrives as a prop.
 */
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReviewGrant, ReviewRole, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useStore } from 'zustand';
import { PersonFace } from '../../account/Face.tsx';
import { track } from '../../frame/reports.ts';
import { editOffer, roleRecords, roles } from '../accessWords.ts';
import { RoleMenu } from '../RoleMenu.tsx';
import { useSharing } from '../SharingContext.ts';
import type { People } from './createPeople.ts';

interface GrantRowProps {
  grant: ReviewGrant;
  people: People;
  status: ReviewStatus;
}

export function GrantRow({ grant, people, status }: GrantRowProps) {
  const { project, sharesFiles } = useSharing();
  const isBusy = useStore(people.store, (state) => state.isBusy);
  // A grant that leaves out `can_revoke` counts as one that may be revoked.
  const { can_revoke: mayRevoke = true, email, id, revision, revoked_at: revokedAt, role } = grant;
  // 'disabled' takes the editor role off the menu, except for a person who has it already, so that
  // their present role stays listed.
  const offer = editOffer(sharesFiles, status.entitlements);
  // Split at the @ so that a long address can break right before it.
  const [name, host] = email.split('@');

  function setRole(picked: ReviewRole) {
    if (offer !== 'hidden') track(`share_role_set:${roleRecords[picked]}:invite`);
    // The revision this row was drawn from goes along as the one the change expects.
    const change = { role: picked, expected_revision: revision };
    void people.run(() => desktop.review.updateGrant(project.path, id, change, status.projectId));
  }

  return (
    <li className="flex min-h-9 items-center gap-2.5">
      <PersonFace name={email} size="row" />
      <span title={email} className={`min-w-0 flex-1 wrap-anywhere ${revokedAt ? 'text-ink-3' : ''}`}>
        {name}
        <wbr />@{host}
        {revokedAt && ' (revoked)'}
      </span>
      <RoleMenu
        label={`Role for ${email}`}
        role={role}
        offered={roles.filter((one) => one !== 'editor' || offer !== 'disabled' || role === 'editor')}
        disabled={isBusy || Boolean(revokedAt)}
        onPick={setRole}
      >
        <MenuSeparator />
        <MenuItem
          aria-label={`Revoke ${email}`}
          icon={<Icon name="close" size={15} />}
          tone="danger"
          disabled={!mayRevoke || isBusy}
          onClick={() => void people.run(() => desktop.review.revokeGrant(project.path, id, status.projectId))}
        >
          Revoke
        </MenuItem>
      </RoleMenu>
    </li>
  );
}
