/*
 * Draws what the account row opens: who is signed in, what is left of the plan, the workspaces,
 * and the ways to the settings and out. The person comes in as a prop, while the plan and the
 * workspaces are read through hooks. A change of workspace is only asked for here; its progress
 * comes back through the store's state field and locks the list until it is over.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { planAmount } from '@vantora/studio-contracts/account/credits.ts';
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import IconLogout from '@tabler/icons-react/icons/IconLogout';
import { navigateTo } from '../frame/navigation/navigateTo.ts';
import { PersonFace } from './Face.tsx';
import { signOut } from './signOut.ts';
import { usePlanLeft } from './whoPays.ts';
import { changeWorkspace, readWorkspaces, useWorkspaces } from './workspaces.ts';

export function AccountMenu({ account }: { account: Extract<AccountState, { state: 'signed-in' }> }) {
  const { email, name } = account;
  // Undefined hides the line, while 0 is still an amount and is shown.
  const left = usePlanLeft();
  // The email takes the place of a missing name, and then its own line below is left out, since it
  // would say the same twice.
  const title = name ?? email ?? 'Zentrik account';
  return (
    <>
      <div data-private className="flex items-center gap-2.5 px-2 pt-1.5 pb-2.5">
        <PersonFace name={title} />
        <span className="min-w-0 flex-1">
          <b className="block truncate font-strong">{title}</b>
          {email && email !== title && <span className="block truncate text-tool text-ink-3">{email}</span>}
        </span>
      </div>
      {left !== undefined && <p className="figures px-[9px] pb-1.5">{planAmount(left)} left</p>}
      <MenuSeparator />
      <Workspaces />
      <MenuItem
        icon={<Icon name="person" size={15} />}
        onClick={() => void navigateTo({ kind: 'settings', section: 'account' })}
      >
        Account
      </MenuItem>
      <MenuItem icon={<IconLogout aria-hidden size={15} stroke={1.75} />} onClick={() => void signOut()}>
        Sign out
      </MenuItem>
    </>
  );
}

function Workspaces() {
  const { known, reading, spaces, state, unread } = useWorkspaces();
  const isSwitching = state !== null && !state.failed;
  // Nothing shows before the list is known, or when it was read and is empty. A list that didn't
  // load gets past this check even with no spaces, so that the row to try again can show.
  if (!known || (!unread && spaces.length === 0)) return null;
  // While a switch is under way the mark already sits on the space it goes to: with A current and
  // B asked for, B is marked. After a failed switch the list decides again.
  const current = isSwitching ? state.to : spaces.find((space) => space.current)?.id;
  return (
    <>
      {state?.failed && (
        <p data-workspace-failed-line role="status" className="px-[9px] py-1.5 text-tool text-waiting">
          The workspace didn’t change. Try again.
        </p>
      )}
      {unread ? (
        <MenuItem closeOnClick={false} disabled={reading} onClick={() => void readWorkspaces()}>
          Workspaces didn’t load. Try again
        </MenuItem>
      ) : (
        <MenuRadioGroup
          label={isSwitching ? 'Finish in your browser' : 'Workspace'}
          value={current ?? ''}
          options={spaces.map((space) => ({
            value: space.id,
            label: (
              <span title={space.name} className="truncate">
                {space.name}
              </span>
            ),
            disabled: isSwitching,
          }))}
          onChange={changeWorkspace}
        />
      )}
      {isSwitching && (
        <MenuItem
          data-workspace-cancel
          icon={<span className="w-[15px]" />}
          onClick={() => void desktop.account.dismissSwitch()}
        >
          Stay in this workspace
        </MenuItem>
      )}
      <MenuSeparator />
    </>
  );
}
