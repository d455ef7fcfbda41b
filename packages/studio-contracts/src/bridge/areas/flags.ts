import { call, event } from '../entry.ts';

export const flagsBridge = {
  'flags:changed': event<{ flags: unknown; launchBanners: unknown; referenceExamples: unknown; experiments: unknown }>({
    tab: true,
  }),
  'flags:read': call<() => unknown>({ tab: true }),
};
