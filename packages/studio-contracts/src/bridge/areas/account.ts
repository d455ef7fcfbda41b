import type { AccountState, SignOutStops, WorkspaceSwitch } from '../../account/accountState.ts';
import { call, event } from '../entry.ts';

export const accountBridge = {
  /** Null where the app works without the maker's services: then nobody signs in. `notify`: all pages hear it again. */
  'account:status': call<(notify?: boolean) => AccountState | null>({ tab: true }),
  'account:event': event<AccountState>({ tab: true }),
  /** Begins the way through the browser; the events tell how it goes on. `chooseAccount`: also where one is known. */
  'account:signIn': call<(options?: { workspace?: string; chooseAccount?: boolean }) => void>({ tab: true }),
  'account:cancelSignIn': call<() => AccountState>({ tab: true }),
  'account:signOut': call<() => void>({ tab: true }),
  /** Addresses on the maker's site. Null where the app works without its services. */
  'account:pages': call<() => { apiKeys: string; credits: string; guidelines: string } | null>({ tab: true }),
  'account:signOutStops': call<() => SignOutStops>({ tab: true }),
  'account:workspaces': call<(fresh?: boolean) => { id: string; name: string; current: boolean }[] | null>({
    tab: true,
  }),
  'account:switchWorkspace': call<(workspaceId: string) => WorkspaceSwitch>({ tab: true }),
  'account:switching': call<() => WorkspaceSwitch>({ tab: true }),
  'account:dismissSwitch': call<() => null>({ tab: true }),
  'account:switch': event<WorkspaceSwitch>({ tab: true }),
};
