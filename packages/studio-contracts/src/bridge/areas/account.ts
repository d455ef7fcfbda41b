import { call, event } from '../entry.ts';

export const accountBridge = {
  'account:cancelSignIn': call<() => unknown>({ tab: true }),
  'account:dismissSwitch': call<() => unknown>({ tab: true }),
  'account:event': event<unknown>({ tab: true }),
  'account:switch': event<unknown>({ tab: true }),
  'account:signIn': call<(details: { workspace?: unknown; account?: unknown }) => boolean>({ tab: true }),
  'account:signOut': call<() => void>({ tab: true }),
  'account:status': call<(notify?: boolean) => unknown>({ tab: true }),
  'account:switching': call<() => unknown>({ tab: true }),
  'account:switchWorkspace': call<(id: string) => unknown>({ tab: true }),
  'account:workspaces': call<(fresh?: boolean) => unknown>({ tab: true }),
};
