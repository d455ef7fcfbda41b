import type { PayNeed } from '@vantora/studio-contracts/account/accountState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/** What the plan of the signed-in person can pay for. */
export interface PlanRead {
  subscribed: boolean;
  /** There are credits left. */
  canPay: boolean;
  /** Features that it pays for from its credits, and those that it gives. */
  spend: ReadonlySet<string>;
  free: ReadonlySet<string>;
  left: number;
  /** It pays for nothing else than what it gives. */
  freeOnly?: boolean;
}

/**
 * `unknown`: the service did not say, and nothing is remembered. `refused`, `rejected`: it turned the question away. Null:
 * plans do not pay here.
 */
export type PlanAnswer = PlanRead | 'unknown' | 'refused' | 'rejected' | null;

type Skip = 'off' | 'key_only' | 'not_covered' | 'used_up' | 'no_plan';

export type PayerChoice = { payer: 'plan'; free?: true } | { payer: 'key'; skip: Skip } | { need: PayNeed; skip: Skip };

/** The app's own small questions, as for a first title. The plan gives them to everybody, and no key ever pays for them. */
export const planOnly = 'own_words';
/** Where a person has a key, it is theirs that does this, also when the plan would give it. */
const keyOnly = new Set(['translation']);
/** The service lets these run beyond the credits, and settles with the next period. */
const alwaysPlan = new Set(['cloud_render']);
/** Cheap enough that the service may still say yes when the last read found nothing left. */
const triedFirst = new Set(['image', 'speech', 'sound', 'transcription']);

/** Who pays for a feature, or for something that needs any of several. Fails where the plan could not be asked. */
export function choosePayer({
  feature,
  keySaved,
  plan,
  tryFirst = false,
}: {
  feature: string | readonly string[];
  keySaved: boolean;
  plan: PlanAnswer;
  tryFirst?: boolean;
}): PayerChoice {
  const features = [feature].flat();
  const isAny = (set: ReadonlySet<string>) => features.some((one) => set.has(one));
  const keyElse = (need: PayNeed, skip: Skip): PayerChoice => (keySaved ? { payer: 'key', skip } : { need, skip });

  if (plan === null) return keyElse('key', 'off');
  if (plan === 'rejected') throw new PlanRejected();
  if (features.includes(planOnly)) {
    if (typeof plan === 'string') throw new PlanUnconfirmed();
    return { payer: 'plan', free: true };
  }
  if (plan === 'unknown' || (plan === 'refused' && !keySaved)) throw new PlanUnconfirmed();
  if (plan === 'refused') return { payer: 'key', skip: 'off' };
  if (features.every((one) => plan.free.has(one)))
    return keySaved && isAny(keyOnly) ? { payer: 'key', skip: 'key_only' } : { payer: 'plan', free: true };
  if (plan.freeOnly) return keyElse('key', 'off');
  if (!isAny(plan.spend)) return keyElse('key', 'not_covered');
  if (plan.canPay || isAny(alwaysPlan) || (tryFirst && !keySaved && isAny(triedFirst))) return { payer: 'plan' };
  if (plan.subscribed) return keyElse('vna_usage', 'used_up');
  return keyElse('vna_plan', 'no_plan');
}

/** The service does not know the sign-in any more. */
class PlanRejected extends Refusal {
  constructor() {
    super('Zentrik no longer accepts this sign-in. Sign out and in again, then try again.');
  }
}

/** Nothing was sent: it is not known whether the plan pays. */
export class PlanUnconfirmed extends Refusal {
  constructor() {
    super('Your Zentrik plan could not be read, so nothing was paid. Check your connection, then try again.');
  }
}
