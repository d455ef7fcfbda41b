import { call } from '../entry.ts';

export const billingBridge = {
  'billing:balance': call<() => unknown>({ tab: true }),
  'billing:planPays': call<
    () => { on: unknown; subscribed: unknown; left: unknown; routes: unknown; withKey: unknown }
  >({ tab: true }),
  'billing:subscription': call<() => { subscription?: unknown; can_manage: unknown }>({ tab: true }),
  'billing:usage': call<
    (details: { period: unknown; tz: unknown; limit?: unknown; day?: unknown; as_of?: unknown; cursor?: unknown }) => {
      as_of: unknown;
      window: unknown;
      scope: unknown;
      items: unknown;
      next_cursor: unknown;
    }
  >({ tab: true }),
};
