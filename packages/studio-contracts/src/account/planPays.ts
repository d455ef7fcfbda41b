import type { PayNeed } from './accountState.ts';
import type { PaidRoute } from './paidRoutes.data.ts';

/** Who pays for what the service makes. `on: false`: plans pay for nothing here, or it is not known. */
export type PlanPays =
  | { on: false }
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
