import { call, event } from '../entry.ts';

/** A shared project that a link asks to open. */
export interface ShareOpening {
  id: string;
  state: string;
  title?: string;
  [detail: string]: unknown;
}

export const shareOpenBridge = {
  'shareOpen:current': call<() => ShareOpening | null>({ tab: true }),
  'shareOpen:changed': event<ShareOpening | null>({ tab: true }),
  'shareOpen:linked': event<void>({ tab: true }),
  'shareOpen:work': call<(id: string) => void>({ tab: true }),
  'shareOpen:copy': call<(id: string, versionId: string) => void>({ tab: true }),
  'shareOpen:retry': call<(id: string) => void>({ tab: true }),
  'shareOpen:dismiss': call<(id: string) => void>({ tab: true }),
};
