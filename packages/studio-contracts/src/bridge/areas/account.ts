import type { AccountState, WorkspaceSwitch } from '../../account/accountState.ts';
import { call, event } from '../entry.ts';

export const accountBridge = {
  'account:status': call<(notify?: boolean) => AccountState>({ tab: true }),
  'account:event': event<AccountState>({ tab: true }),
  /** Answers whether the person is signed in; fails when no browser opens. */
  'account:signIn': call<(options?: { workspace?: string; account?: string }) => boolean>({ tab: true }),
  'account:cancelSignIn': call<() => AccountState>({ tab: true }),
  'account:signOut': call<() => void>({ tab: true }),
  'account:workspaces': call<(fresh?: boolean) => { id: string; name: string; current: boolean }[] | null>({
    tab: true,
  }),
  'account:switchWorkspace': call<(workspaceId: string) => WorkspaceSwitch>({ tab: true }),
  'account:switching': call<() => WorkspaceSwitch>({ tab: true }),
  'account:dismissSwitch': call<() => null>({ tab: true }),
  'account:switch': event<WorkspaceSwitch>({ tab: true }),
};
