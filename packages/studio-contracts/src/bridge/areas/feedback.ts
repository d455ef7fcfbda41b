import { call, event } from '../entry.ts';

export const feedbackBridge = {
  'feedback:draft': call<(details: { text: string; screen: unknown }) => unknown>({ tab: true }),
  'feedback:open': event<void>(),
  'feedback:send': call<
    (details: {
      text: string;
      sentiment: unknown;
      sync_context?: string;
      project: unknown;
      attach?: unknown;
      files?: unknown;
      entry_point?: unknown;
      zibbo_ask?: unknown;
    }) => { sent: unknown; id?: string; leftOut?: unknown; reason?: string }
  >({ tab: true }),
};
