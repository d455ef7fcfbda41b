/*
 * Keeps plans and API keys in memory and decides who pays for a request and whether they can.
 * Nothing is deducted here: what is left is worked out at each call, from the amount given less
 * what the ledger has for that account. `buyer` finds the payer, and its `price` then answers the
 * cost or throws a 402.
 */
import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { z } from 'zod';
import { planCreditsPerCost } from '@vantora/studio-contracts/account/credits.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import type { Account } from './accounts.ts';
import type { createLedger } from './ledger.ts';

/**
 * flatMap takes a feature whether it is one name or a list, and the Set drops repeats.
 */
const allFeatures = [...new Set(Object.values(paidRoutes).flatMap(({ feature }) => feature))];

const plan = z.object({
  subscribed: z.boolean().default(true),
  credits: z.number().default(50 * planCreditsPerCost),
  /** What it pays for, and what it gives. */
  features: z.array(z.string()).default(allFeatures),
  free: z.array(z.string()).default(['own_words']),
});
const ownKey = z.object({ email: z.string().nullable().default('ada@example.com'), usd: z.number().default(20) });
const change = z.object({
  /** The id of an account, and what its plan is from now on. */
  plans: z.record(z.string(), plan).default({}),
  /** API keys that the service takes; null: no longer. */
  keys: z.record(z.string(), ownKey.nullable()).default({}),
});

/** Whose money a request asks for. */
interface Buyer {
  accountId: string;
  /** What it comes to for them; fails when it cannot be paid. */
  price: (item: string, usd: number) => number;
}

/** Plans and API keys, and what is left of them. */
export function createPurses({
  signedIn,
  ledger,
}: {
  signedIn: (header: string | undefined) => Account | undefined;
  ledger: ReturnType<typeof createLedger>;
}) {
  const plans = new Map<string, z.infer<typeof plan>>();
  const keys = new Map<string, z.infer<typeof ownKey>>();
  // Puts back the two keys that a new purse starts with, one with money and one without. The
  // ledger is not touched, so what it holds still counts against them.
  const clear = () => {
    plans.clear();
    keys.clear();
    keys.set('zk_ada_0000000000000001', ownKey.parse({}));
    keys.set('zk_ada_0000000000empty', ownKey.parse({ usd: 0 }));
  };
  clear();

  const planOf = ({ id }: Pick<Account, 'id'>) => {
    // An account without an entry has the default plan, so none has to be set up first.
    const { credits, ...rest } = plans.get(id) ?? plan.parse({});
    // The ledger counts dollars and the plan credits, hence the factor. With the default plan, 30
    // dollars spent leave 20 * planCreditsPerCost, and 60 leave 0 instead of a debt.
    return { ...rest, left: Math.max(0, Math.round(credits - ledger.spentBy(id) * planCreditsPerCost)) };
  };
  // Spending is looked up under "key:" and the key, which must stay the same as the `accountId`
  // that `buyer` gives. An unknown key gives undefined.
  const keyOf = (key: string) => {
    const known = keys.get(key);
    return known && { email: known.email, usd: Math.max(0, known.usd - ledger.spentBy(`key:${key}`)) };
  };
  return {
    clear,
    planOf,
    keyOf,
    change(wish: unknown) {
      // The whole wish is parsed before anything is stored, so one bad entry leaves all as it was.
      const { keys: newKeys, plans: newPlans } = change.parse(wish);
      // Replaces the plan and does not merge it: a field left out takes its default, not its
      // former value.
      for (const [id, one] of Object.entries(newPlans)) plans.set(id, one);
      for (const [key, one] of Object.entries(newKeys))
        if (one) keys.set(key, one);
        else keys.delete(key);
    },
    buyer(context: Context): Buyer {
      const key = context.req.header('x-api-key');
      // A key that is sent decides alone; an unknown one is refused even if the request also
      // carries a valid sign-in.
      if (key !== undefined) {
        if (!keys.has(key)) throw refused(401, 'invalid_api_key', 'This API key is not known.');
        return {
          accountId: `key:${key}`,
          price(_item, usd) {
            if (keyOf(key)!.usd < usd) throw refused(402, 'insufficient_credits', 'This API key has no credits left.');
            return usd;
          },
        };
      }
      const account = signedIn(context.req.header('authorization'));
      if (!account) throw refused(401, 'unauthorized', 'Nobody is signed in.');
      return {
        accountId: account.id,
        price(item, usd) {
          const { features, free, left, subscribed } = planOf(account);
          // A route that is not listed, or whose feature is not a single name, skips the check of
          // features and only has to fit into what is left.
          const feature = Object.values(paidRoutes).find(({ path }) => path === item)?.feature;
          if (typeof feature === 'string') {
            // Comes before the checks of features and credits, so a free feature costs nothing
            // even when the plan is used up.
            if (free.includes(feature)) return 0;
            if (!features.includes(feature)) throw refused(402, 'vna_not_covered', 'Your plan does not pay for this.');
          }
          if (left >= usd * planCreditsPerCost) return usd;
          throw subscribed
            ? refused(402, 'vna_usage_exhausted', 'The usage of this period is used up.')
            : refused(402, 'vna_plan_required', 'This needs a plan.');
        },
      };
    },
  };
}

/**
 * Makes the exception and leaves throwing it to the caller. `details` is spread last, so a `code`
 * or `message` in it would win.
 */
export function refused(status: ContentfulStatusCode, code: string, message: string, details: object = {}) {
  return new HTTPException(status, { res: Response.json({ error: { code, message, ...details } }, { status }) });
}
