import type { PayNeed } from './accountState.ts';
import type { PaidRoute } from './paidRoutes.data.ts';

/** Who pays for what the service makes. */
export type PlanPays =
  /** Plans pay for nothing here. `isUnread`: they may, but the service does not say. */
  | { on: false; isUnread?: true }
  | {
      on: true;
      subscribed: boolean;
      /** Credits. */
      left: number;
      /** While no key is saved: the plan, or what is missing. */
      routes: Record<PaidRoute, 'plan' | PayNeed>;
      /** With a key saved. */
      withKey: Record<PaidRoute, 'plan' | 'key'>;
    };
