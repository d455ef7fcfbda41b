/*
 * Makes the session through which projects learn about the signed-in person's workspaces. The
 * returned function is to be called whenever a session is needed: it keeps one for the present
 * pair of payer and workspace, and replaces it once either differs. Within a session, `spaces`
 * fills the list from which `placement` later picks, so before a first successful read no
 * workspace is found there.
 */
import type { PersonsAccount } from '@vantora/account/account.ts';
import { createWorkspaceList } from '@vantora/account/session/workspaces.ts';
import type { Workspace } from '@vantora/projects/workspaces/choosePlacement.ts';
import type { WorkspaceSession } from '@vantora/projects/workspaces/workspacePlacement.ts';
import type { SwitchingAccount } from '@vantora/projects/workspaces/workspaceSwitch.ts';
import type { AccountSpace } from '@vantora/studio-contracts/account/accountState.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';

const spaceOf = ({ kind, name, space_id }: Workspace): AccountSpace => ({
  space_id,
  name,
  kind: kind === 'personal' ? 'personal' : 'team',
});

/** Projects lie in the folder of a workspace for as long as the person is signed in to it. */
export function createAccountWorkspaces(
  account: PersonsAccount,
  {
    isDeveloper,
    owners,
    stopWork,
  }: Pick<WorkspaceSession, 'owners'> & { isDeveloper: boolean; stopWork: () => Promise<void> },
) {
  let session: { key: string; made: WorkspaceSession & SwitchingAccount } | undefined;
  // Payer `p1` in space `s1` gives `p1 s1`, and without a space `p1 undefined`. Signed out there
  // is no key, and so no session.
  const keyNow = () => {
    const state = account.now();
    return state.state === 'signed-in' ? `${account.payer()} ${state.space?.space_id}` : undefined;
  };

  function make(key: string): WorkspaceSession & SwitchingAccount {
    const list = createWorkspaceList(account.access);
    let spaces: Workspace[] = [];
    return {
      // A caller may still hold a session from before a switch. Its key no longer fits then, and
      // it answers false.
      foldersOn: () => keyNow() === key && flagNow('vantora-desktop-workspace-folders') === true,
      dev: isDeveloper,
      async spaces(fresh) {
        const { local, space } = account.place();
        const read = await list(fresh);
        // A read that brings nothing leaves the former list for `placement`, though the caller
        // gets the empty answer.
        if (read) spaces = read.map((one) => ({ ...one, bound: !local && one.space_id === space?.space_id }));
        return read && spaces;
      },
      placement() {
        const { local, space } = account.place();
        return { space: spaces.find(({ space_id }) => space_id === space?.space_id) ?? null, local };
      },
      async keepPlacement({ local, lost, space }) {
        // Without `lost` nothing is written to the account.
        if (lost) await account.keepPlace(space && spaceOf(space), local);
      },
      owners,
      workspaceId: () => account.place().space?.space_id,
      stopWork,
      signIn: (workspace) => account.signIn({ workspace }),
      cancelSignIn: () => void account.cancelSignIn(),
    };
  }

  return () => {
    const key = keyNow();
    if (key === undefined) return undefined;
    // The old session is dropped together with its list, so workspaces of one account are not
    // offered to the next.
    if (session?.key !== key) session = { key, made: make(key) };
    return session.made;
  };
}
