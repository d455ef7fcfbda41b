import type { Epoch } from '@vantora/studio-contracts/units.ts';
import type { PlanAnswer, PlanRead } from './choosePayer.ts';
import type { KeptPlanReads } from './keptPlanReads.ts';

/** The service does not tell what the plan pays for. */
export class PlanUnread extends Error {
  override name = 'PlanUnread';
  /** Nobody asks again before. */
  retryAfterMs: number;
  /** The service turned the question away itself; else the last answer still counts. */
  turnedAway: 'refused' | 'rejected' | undefined;

  constructor(status: number, retryAfterMs = 0) {
    super(`The plan could not be read (${status}).`);
    this.retryAfterMs = status === 429 && retryAfterMs > 0 ? retryAfterMs : 0;
    this.turnedAway = status === 401 ? 'rejected' : status === 403 ? 'refused' : undefined;
  }
}

interface PlanReaderParts<Subscription> {
  /** Whose plan it is now; nothing while nobody is signed in. */
  owner: () => Promise<string | undefined>;
  readSubscription: () => Promise<Subscription>;
  parse: (subscription: Subscription) => PlanRead;
  kept: KeptPlanReads;
  now?: () => Epoch;
}

interface Read<Subscription> {
  owner: string;
  at: Epoch;
  isPending: boolean;
  subscription: Promise<Subscription>;
  answer: Promise<PlanAnswer>;
}

/** One read serves for so long. */
const freshMs = 60_000;
/** How long nobody asks after so many failures in a row. */
const pausesMs = [5000, 30_000, 120_000, 600_000];

/**
 * What the person's plan pays for, asked as seldom as can be. When the service does not say, the last answer counts: this
 * launch's, or one of the last day.
 */
export function createPlanReader<Subscription>({
  kept,
  now = Date.now,
  owner: ownerNow,
  parse,
  readSubscription,
}: PlanReaderParts<Subscription>) {
  let read: Read<Subscription> | undefined;
  let refusal: { owner: string; until: Epoch; count: number; failure: unknown } | undefined;
  /** The last good answer of each account in this launch. */
  const good = new Map<string, PlanRead>();

  const isRefused = (owner: string) => refusal?.owner === owner && refusal.until > now();

  function noteRefusal(owner: string, failure: unknown) {
    const asked = failure instanceof PlanUnread ? failure.retryAfterMs : 0;
    if (refusal && isRefused(owner)) {
      refusal = { ...refusal, failure, until: Math.max(refusal.until, now() + asked) };
      return;
    }
    const count = refusal?.owner === owner ? refusal.count + 1 : 1;
    refusal = { owner, count, failure, until: now() + (asked || pausesMs[Math.min(count, pausesMs.length) - 1]!) };
  }

  async function fallback(owner: string, failure: unknown): Promise<PlanAnswer> {
    const turnedAway = failure instanceof PlanUnread ? failure.turnedAway : undefined;
    return turnedAway ?? good.get(owner) ?? (await kept.load(owner)) ?? 'unknown';
  }

  function begin(owner: string): Read<Subscription> {
    const subscription = readSubscription();
    const mine: Read<Subscription> = {
      owner,
      at: now(),
      isPending: true,
      subscription,
      answer: subscription.then(parse).then(
        async (plan) => {
          mine.isPending = false;
          // What was asked before a change of the plan says nothing of it.
          if (read === mine) {
            refusal = undefined;
            good.set(owner, plan);
            void kept.save(owner, plan);
          }
          return plan;
        },
        async (failure: unknown) => {
          mine.isPending = false;
          noteRefusal(owner, failure);
          if (read === mine) read = undefined;
          return fallback(owner, failure);
        },
      ),
    };
    read = mine;
    return mine;
  }

  const current = (owner: string) => (read?.owner === owner && now() - read.at < freshMs ? read : undefined);

  return {
    async plan(owner: string): Promise<PlanAnswer> {
      const known = current(owner);
      if (known) return known.answer;
      return isRefused(owner) ? fallback(owner, refusal!.failure) : begin(owner).answer;
    },
    /** The plan may be another one now, or less is left. */
    forget: () => void (read = undefined),
    /** The service's own words on the subscription; for who asks, so it is read anew, and fails when it cannot be. */
    async subscription(): Promise<{ subscription: Subscription } | { reason: 'signed-out' | 'plan-changed' }> {
      const owner = await ownerNow();
      if (!owner) return { reason: 'signed-out' };
      if (isRefused(owner)) throw refusal!.failure;
      const mine = read?.owner === owner && read.isPending ? read : begin(owner);
      const subscription = await mine.subscription;
      if ((await ownerNow()) !== owner) return { reason: 'signed-out' };
      return read === mine ? { subscription } : { reason: 'plan-changed' };
    },
  };
}
