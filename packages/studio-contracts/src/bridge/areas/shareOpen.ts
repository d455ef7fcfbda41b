import { call, event } from '../entry.ts';

export const shareOpenBridge = {
  'shareOpen:copy': call<(id: string, versionId: string) => void>({ tab: true }),
  'shareOpen:current': call<() => unknown>({ tab: true }),
  'shareOpen:dismiss': call<(id: string) => void>({ tab: true }),
  'shareOpen:changed': event<unknown>({ tab: true }),
  'shareOpen:linked': event<void>({ tab: true }),
  'shareOpen:retry': call<(id: string) => void>({ tab: true }),
  'shareOpen:work': call<(id: string) => void>({ tab: true }),
};
