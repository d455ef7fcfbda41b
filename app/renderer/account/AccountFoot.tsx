/*
 * Shows the foot of the sidebar in one of three shapes: nothing while there is no account state, a
 * row that begins the sign-in, or a row that opens the account menu. The account comes from one
 * store and the workspaces from another, which is followed just as long as somebody is signed in.
 * What changes in these stores redraws the row.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import IconSelector from '@tabler/icons-react/icons/IconSelector';
import { useEffect } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { SidebarRow } from '../frame/SidebarRow.tsx';
import { AccountMenu } from './AccountMenu.tsx';
import { useAccount } from './accountStore.ts';
import { WorkspaceFace } from './Face.tsx';
import { signInNow } from './signInFor.ts';
import { followWorkspaces, useWorkspaces } from './workspaces.ts';

const { showNotice } = noticeChannel('sessions');

/** Who is signed in, and in which workspace, at the foot of Home. Nothing where there is nobody to sign in to. */
export function AccountFoot({ folded }: { folded: boolean }) {
  const account = useAccount((state) => state.account);
  const isSignedIn = account?.state === 'signed-in';
  const current = useWorkspaces(({ spaces }) => spaces.find((space) => space.current));
  const isSwitching = useWorkspaces(({ state }) => state !== null && !state.failed);
  // The effect hands back what followWorkspaces returns, so signing out ends the following. It
  // stands above the early returns, since React needs the same hooks in each render.
  useEffect(() => (isSignedIn ? followWorkspaces() : undefined), [isSignedIn]);
  if (!account) return null;
  if (!isSignedIn) {
    const begin = () =>
      signInNow().catch((failure: unknown) => showNotice(failureSentence(failure, "Couldn't open sign-in."), 'error'));
    const label = account.state === 'signing-in' ? 'Signing in' : 'Sign in';
    return <SidebarRow icon={<Icon name="person" />} label={label} folded={folded} onPress={() => void begin()} />;
  }
  // The workspace's own name wins over the person's: with workspace "Studio" and person "Mara" the
  // row says Studio. Without a current one in the list, the space that the account itself carries
  // is tried next.
  const name = current?.name ?? account.space?.name ?? account.name ?? account.email ?? 'Zentrik account';
  return (
    <DropdownMenu
      side="top"
      className="w-[264px] text-read"
      aria-label="Account"
      trigger={
        <SidebarRow
          data-account-foot
          icon={<WorkspaceFace name={name} />}
          label={name}
          spoken={isSwitching ? 'switching' : 'account'}
          note={<IconSelector aria-hidden size={14} stroke={1.75} />}
          folded={folded}
          hint={false}
        />
      }
    >
      <AccountMenu account={account} />
    </DropdownMenu>
  );
}
