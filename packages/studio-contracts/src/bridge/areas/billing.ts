import type { PlanPays } from '../../account/planPays.ts';
import type { UsagePage } from '../../account/usage.ts';
import { call } from '../entry.ts';

export interface UsageQuery {
  /** `current`: the workspace's billing period. */
  period: 'current' | '30d';
  /** Name of the time zone in which days are cut. */
  tz: string;
  /** "1": only the head of the page is wanted. */
  limit?: string;
  day?: string;
  as_of?: string;
  cursor?: string;
}

export const billingBridge = {
  'billing:planPays': call<() => PlanPays>({ tab: true }),
  /** What is left on the person's own key. Null: no key, or the service does not say. */
  'billing:balance': call<() => { usd: number; words: string; low: boolean } | null>({ tab: true }),
  'billing:subscription': call<() => { subscription?: Record<string, unknown>; can_manage: boolean }>({ tab: true }),
  'billing:usage': call<(query: UsageQuery) => UsagePage>({ tab: true }),
};
