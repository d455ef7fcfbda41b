/*
 * Lets the owner pick from a dropdown who can open a share link, and exports the icon, title and
 * detail layout that RoleMenu uses for its rows too. The choices and their wording come from
 * accessWords, where the entitlements also decide which rows are enabled. Picking a row just calls
 * onPick; the button's words change once the parent passes a new access.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import type { AccessMode, ReviewEntitlements } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { accessChoices, mayHaveAccess } from './accessWords.ts';

interface AccessMenuProps {
  access: AccessMode;
  workspace: string | undefined;
  /**
   * While this is null the invite and team rows are disabled, because mayHaveAccess lets public
   * through without looking at it.
   */
  entitlements: ReviewEntitlements | null;
  busy: boolean;
  onPick: (access: AccessMode) => void;
}

/** Who can open the link. Turned off, it shows as a link for invited people, who are still on the list. */
export function AccessMenu({ access, busy, entitlements, onPick, workspace }: AccessMenuProps) {
  const choices = accessChoices(workspace);
  // accessChoices has no private entry, so without this mapping the lookup below would find
  // nothing and current.title would throw.
  const shown = access === 'private' ? 'invite' : access;
  // The assertion holds because accessChoices lists invite, team and public, which are all the
  // values left here.
  const current = choices.find(({ value }) => value === shown)!;
  return (
    <DropdownMenu
      aria-label="Who can open the link"
      trigger={
        <Button
          aria-label={`Who can open the link: ${current.title}`}
          icon={<Icon name={current.icon} size={15} />}
          className="min-w-0 flex-shrink!"
        >
          <span className="truncate">{current.title}</span>
          <Icon name="chevronDown" size={13} className="flex-none text-ink-3" />
        </Button>
      }
    >
      <MenuRadioGroup
        // Turned off, the choice that shows can be made once more.
        value={access}
        onChange={onPick}
        options={choices.map(({ detail, icon, title, value }) => ({
          value,
          disabled: busy || !mayHaveAccess(value, entitlements),
          label: <MenuWords icon={icon} title={title} detail={detail} />,
        }))}
      />
    </DropdownMenu>
  );
}

export function MenuWords({
  icon,
  title,
  detail,
}: {
  icon?: Parameters<typeof Icon>[0]['name'];
  title: string;
  detail?: string | undefined;
}) {
  return (
    <>
      {icon && <Icon name={icon} size={15} />}
      <span className="grid py-1 whitespace-normal">
        <b className="font-strong">{title}</b>
        {detail && <span className="max-w-60 text-ink-3">{detail}</span>}
      </span>
    </>
  );
}
