import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import type { ReviewRole } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { ReactNode } from 'react';
import { track } from '../frame/reports.ts';
import { MenuWords } from './AccessMenu.tsx';
import { roleWords, roles } from './accessWords.ts';

interface RoleMenuProps {
  label: string;
  role: ReviewRole;
  /** Those that can be chosen. */
  offered: readonly ReviewRole[];
  disabled: boolean;
  /** Which edge of the button the menu keeps to. */
  align?: 'start' | 'end';
  onPick: (role: ReviewRole) => void;
  /** A last row below the roles. */
  children?: ReactNode;
}

const editDetail = 'Also open it in Studio: work on your project with you, or make their own copy.';

/** What somebody may do on the share page. A role that is no longer given still shows for whoever has it. */
export function RoleMenu({ align = 'end', label, role, offered, disabled, onPick, children }: RoleMenuProps) {
  const shown = roles.filter((one) => offered.includes(one) || one === role);
  return (
    <DropdownMenu
      aria-label={label}
      align={align}
      trigger={
        <Button aria-label={`${label}: ${roleWords[role]}`} disabled={disabled} className="flex-none text-ink-2">
          {roleWords[role]}
          <Icon name="chevronDown" size={13} className="flex-none text-ink-3" />
        </Button>
      }
    >
      <MenuRadioGroup
        value={role}
        onChange={(picked) => picked !== role && onPick(picked)}
        options={shown.map((value) => ({
          value,
          disabled: !offered.includes(value),
          label: <MenuWords title={roleWords[value]} detail={value === 'editor' ? editDetail : undefined} />,
        }))}
      />
      {children}
    </DropdownMenu>
  );
}

/** On a link that anybody may have. */
export function LockedEditorItem() {
  return (
    <MenuItem
      aria-disabled
      closeOnClick={false}
      icon={<Icon name="lock" size={15} />}
      onClick={() => track('share_locked_clicked:edit_public_link')}
      className="text-ink-3"
    >
      <MenuWords
        title={roleWords.editor}
        detail="Invite people to let them edit. Coming to links once you can restore a version."
      />
    </MenuItem>
  );
}
