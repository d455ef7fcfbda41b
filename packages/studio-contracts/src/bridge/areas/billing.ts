import { call } from '../entry.ts';

export interface UsageQuery {
  period: string;
  /** Name of the time zone. */
  tz: string;
  limit?: number;
  day?: string;
  as_of?: string;
  cursor?: string;
}

export const billingBridge = {
  /** `left` in dollars; `routes`: what the plan pays for. */
  'billing:planPays': call<
    () => { on: false } | { on: true; subscribed: boolean; left: number | null; routes: string[]; withKey: boolean }
  >({ tab: true }),
  /** What is left on the person's own key. */
  'billing:balance': call<() => { usd: number | null; words: string }>({ tab: true }),
  'billing:subscription': call<() => { subscription?: Record<string, unknown>; can_manage: boolean }>({ tab: true }),
  'billing:usage': call<
    (query: UsageQuery) => {
      as_of: string;
      window: unknown;
      scope: string;
      items: Record<string, unknown>[];
      next_cursor: string | null;
    }
  >({ tab: true }),
};
